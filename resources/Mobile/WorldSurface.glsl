// What the world's matt shaders have in common. Light and haze are worked out for each vertex: facets are flat, and
// pixels are dear. It comes after Mobile/WorldAir.
// The shader declares _DepthPush: metres, and more for each metre of distance.

#ifdef VERTEX
out vec3 position, skyLight;
out vec4 facing;  // the normal, and how much of the sun it gets
out vec4 haze;

void PlaceVertex(vec3 normal, vec3 moved) {
  vec3 fromCamera = FromCamera() + moved;
  position = CameraPosition + fromCamera;
  facing = vec4(normal, max(dot(normal, SunDirection), 0.0));
  skyLight = Ambient(normal);
  haze = Haze(position);
#ifndef PASS_ShadowCaster
  fromCamera *= 1.0 + _DepthPush.x / max(length(fromCamera), 0.01) + _DepthPush.y;
#endif
  gl_Position = ToClip(fromCamera);
}
#else
in vec3 position, skyLight;
in vec4 facing, haze;

// `sun` is the share of it that no baked shadow has taken.
vec3 Light(float sun) { return skyLight + SunColor * (facing.w * min(sun, SunShadow(position, facing.xyz))); }
vec3 Seen(vec3 light) { return mix(Tamed(light), haze.rgb, haze.a); }

// A shadow that was baked for one sun fades as the real one leaves that place.
float BakedSun(float shadow, vec3 bakedFor) { return 1.0 - shadow * smoothstep(0.9, 0.98, dot(SunDirection, bakedFor)); }
#endif
