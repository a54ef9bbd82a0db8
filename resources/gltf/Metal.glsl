// Converts base colour, metalness and roughness to a Surface.
Surface MetalSurface(vec3 base) {
  float metal = metallicFactor, roughness = roughnessFactor;
#ifdef _SURFACE_MAP
  vec4 map = Sample(metallicRoughnessTexture, metallicRoughnessTexture_Set, metallicRoughnessTexture_ST, metallicRoughnessTexture_Rotation);
  metal *= map.b;
  roughness *= map.g;
#endif
  // Non-metals lose their white shine as roughness grows, so that a fully rough surface keeps its colour.
  float shine = PlainReflectance * (1.0 - roughness * roughness);
  return Surface(base * (1.0 - metal), mix(vec3(shine), base, metal), roughness);
}
