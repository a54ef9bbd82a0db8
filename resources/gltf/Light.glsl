// Sun, shadow, sky and emission on an imported surface. Only the sun and the ambient light are reflected.
struct Surface {
  vec3 diffuse, specular;
  float roughness;
};
const float PlainReflectance = 0.04;  // reflectance of non-metals, seen head-on

vec3 UnitOrZero(vec3 v) { return v * inversesqrt(max(dot(v, v), 1e-30)); }
vec3 FaceNormal() { return UnitOrZero(gl_FrontFacing ? normal : -normal); }
vec3 ToEye() { return UnitOrZero(CameraPosition - position); }
vec3 SunReaching() { return SunColor * SunShadow(position, FaceNormal()); }

#ifdef _NORMAL_MAP
in vec4 tangent;

vec3 ShadingNormal() {
  vec3 up = UnitOrZero(normal);
  // Without tangents in the mesh, the directions in which u and v grow replace them.
  vec2 uv = UvOf(normalTexture_Set), uvX = dFdx(uv), uvY = dFdy(uv);
  float side = sign(uvX.x * uvY.y - uvX.y * uvY.x);
  vec3 alongU = (dFdx(position) * uvY.y - dFdy(position) * uvX.y) * side;
  vec3 alongV = (dFdy(position) * uvX.x - dFdx(position) * uvY.x) * side;
  if (tangent.xyz != vec3(0.0)) {
    alongU = tangent.xyz;
    alongV = cross(up, alongU) * tangent.w;
  }
  vec4 map = Sample(normalTexture, normalTexture_Set, normalTexture_ST, normalTexture_Rotation);
  vec3 bent = (map.xyz * 2.0 - 1.0) * vec3(normalScale, normalScale, 1.0);
  vec3 result = UnitOrZero(mat3(UnitOrZero(alongU), UnitOrZero(alongV), up) * bent);
  return gl_FrontFacing ? result : -result;
}
#else
vec3 ShadingNormal() { return FaceNormal(); }
#endif

vec3 Fresnel(vec3 headOn, vec3 facing) {
  return mix(headOn, vec3(1.0), pow(1.0 - clamp(dot(facing, ToEye()), 0.0, 0.999), 5.0));
}

// Light that a white mirror of this roughness reflects to the eye: the GGX highlight and the ambient light.
vec3 Mirrored(float roughness, vec3 facing, vec3 sun) {
  vec3 eye = ToEye(), halfway = UnitOrZero(eye + SunDirection);
  float alpha = max(roughness * roughness, 0.01), along = max(dot(facing, halfway), 0.0);
  float spread = along * along * (alpha * alpha - 1.0) + 1.0, towardsSun = dot(halfway, SunDirection);
  float highlight = alpha * alpha / (4.0 * spread * spread * max(towardsSun * towardsSun, 0.1));
  return sun * (highlight * max(dot(facing, SunDirection), 0.0)) + Ambient(reflect(-eye, facing));
}

vec3 Lit(Surface surface, vec3 facing, vec3 sun) {
  vec3 ambient = Ambient(facing), glow = emissiveFactor.rgb;
#ifdef _OCCLUSION_MAP
  float open = Sample(occlusionTexture, occlusionTexture_Set, occlusionTexture_ST, occlusionTexture_Rotation).r;
  ambient *= mix(1.0, open, occlusionStrength);
#endif
#ifdef _EMISSIVE_MAP
  glow *= Sample(emissiveTexture, emissiveTexture_Set, emissiveTexture_ST, emissiveTexture_Rotation).rgb;
#endif
  // The rougher the surface, the more of its specular light is scattered like diffuse light.
  float gloss = 1.0 - clamp(surface.roughness * surface.roughness, 0.0, 1.0);
  vec3 matt = surface.diffuse + surface.specular * (1.0 - gloss);
  vec3 light = matt * (sun * max(dot(facing, SunDirection), 0.0) + ambient) + glow;
  if (gloss > 0.0)
    light += mix(surface.specular, Fresnel(surface.specular, facing), gloss) * gloss * Mirrored(surface.roughness, facing, sun);
  return light;
}
