// The surface that a base colour, a share of metal and a roughness describe.
Surface MetalSurface(vec3 base) {
  float metal = metallicFactor, roughness = roughnessFactor;
#ifdef _SURFACE_MAP
  vec4 map = Sample(metallicRoughnessTexture, metallicRoughnessTexture_Set, metallicRoughnessTexture_ST, metallicRoughnessTexture_Rotation);
  metal *= map.b;
  roughness *= map.g;
#endif
  // What is no metal loses its white shine with its smoothness, so that a wholly rough surface keeps its colour.
  float shine = PlainReflectance * (1.0 - roughness * roughness);
  return Surface(base * (1.0 - metal), mix(vec3(shine), base, metal), roughness);
}
