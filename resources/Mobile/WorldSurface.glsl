// Shared code of the world's matt shaders. Light and haze are computed per vertex: facets are flat, and pixels are
// expensive. Include Mobile/WorldAir and Mobile/WorldLamps first.
// The shader declares _DepthPush, which moves surfaces away from the camera: metres, and metres per metre of distance.
global _OVCloudShadow vec4
global _OVCloudTex texture grey
global _OVWet vec4
global _OVWetSky vec4
global _OVSnow vec4

#ifdef VERTEX
out vec3 position, skyLight;
out vec4 facing;  // normal; w: share of sunlight that it receives
out vec4 haze;

void PlaceVertex(vec3 normal, vec3 moved) {
  vec3 fromCamera = FromCamera() + moved;
  position = CameraPosition + fromCamera;
  facing = vec4(normal, max(dot(normal, SunDirection), 0.0));
  if (_OVCloudShadow.x > 0.0) {
    float cloud = textureLod(_OVCloudTex, position.xz * _OVCloudShadow.y + _OVCloudShadow.zw, 0.0).r;
    facing.w *= 1.0 - _OVCloudShadow.x * smoothstep(0.6, 0.85, cloud);
  }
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

// `sun` is the share of sunlight that baked shadows let through.
vec3 Light(float sun) {
  return skyLight + SunColor * (facing.w * min(sun, SunShadow(position, facing.xyz))) + LampLight(position, facing.xyz);
}

// Tilt of the water on the ground caused by the rings of raindrops.
vec2 DropRings() {
  vec2 at = position.xz * 7.0, cell = floor(at), off = at - cell - 0.5;
  float age = fract(Time * 1.3 + fract(dot(mod(cell, 31.0), vec2(0.618, 0.377)) * (mod(cell.x, 7.0) + 3.3)));
  return off * (max(1.0 - abs(length(off) - 0.45 * age) * 18.0, 0.0) * (1.0 - age));
}

// Light from a surface in the current weather. Snow covers what faces upwards; wet surfaces are darker, and wet level
// ground reflects sky and lamps.
vec3 Lit(vec3 surface, float sun) {
  vec3 mirrored = vec3(0.0);
#ifdef _GLOOM
  if (_OVSnow.x + _OVWet.x > 0.0) {
    float hollow = textureLod(_OVCloudTex, position.xz * 0.11, 0.0).r;
    float snow = smoothstep(0.0, 0.05, _OVSnow.x * 2.2 - hollow - 2.0 * (1.0 - facing.y)) * min(_OVSnow.x * 8.0, 1.0);
    float wet = _OVWet.x * (1.0 - snow), level = smoothstep(0.9, 0.98, facing.y);
    float puddle = level * wet * (0.45 + 0.55 * smoothstep(0.0, 0.06, hollow - 0.95 + 0.4 * wet));
    vec3 away = normalize(position - CameraPosition) * vec3(1.0, -1.0, 1.0);
    vec2 rings = DropRings() * _OVWet.y * _OVWet.z;
    float grazing = 1.0 - max(away.y, 0.0), gloss = 0.06 + 0.5 * grazing * grazing * grazing * grazing + 0.7 * length(rings);
    // Joints and dark patches are rough and reflect less.
    float smoothness = min(surface.g * 3.5, 1.0);
    mirrored = puddle * smoothness * (_OVWetSky.rgb * gloss + 0.3 * LampImages(position, away + vec3(rings.x, 0.0, rings.y) * 0.4));
    surface = mix(surface * (1.0 - 0.35 * wet - 0.2 * puddle), max(surface, vec3(0.62, 0.67, 0.72)), snow);
  }
  // Colours fade at night.
  surface = mix(surface, vec3(dot(surface, vec3(0.3, 0.5, 0.2))), 0.4 * _AirHorizon.a);
#endif
  return surface * Light(sun) + mirrored;
}

vec3 Seen(vec3 light) { return mix(Tamed(light), haze.rgb, haze.a); }

// Baked shadows fade out as the sun moves to the other side from `bakedFor`, the direction that they were baked for.
float BakedSun(float shadow, vec3 bakedFor) { return 1.0 - shadow * smoothstep(-0.25, 0.3, dot(SunDirection, bakedFor)); }
#endif
