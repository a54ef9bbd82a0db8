// Fragment stage of all imported surfaces. Each shader defines its own Shade.
in vec4 firstUvs, laterUvs, tint;
in vec3 position, normal;
out vec4 color;

vec3 Shade(vec3 base);

vec2 UvOf(float set) { return set < 0.5 ? firstUvs.xy : set < 1.5 ? firstUvs.zw : set < 2.5 ? laterUvs.xy : laterUvs.zw; }

vec2 Placed(vec2 uv, vec4 scaleAndOffset, float turn) {
#ifdef _TEXTURE_TRANSFORM
  float c = cos(radians(turn)), s = sin(radians(turn));
  return mat2(c, s, -s, c) * (uv * scaleAndOffset.xy) + scaleAndOffset.zw;
#else
  return uv;
#endif
}

vec4 Sample(sampler2D map, float set, vec4 scaleAndOffset, float turn) {
  return texture(map, Placed(UvOf(set), scaleAndOffset, turn));
}

void main() {
  vec4 base = Sample(baseColorTexture, baseColorTexture_Set, baseColorTexture_ST, baseColorTexture_Rotation) * tint;
#ifdef PASS_Main
  color = vec4(Fogged(Shade(base.rgb), position), 1.0);
#ifdef _SURFACE_TYPE_TRANSPARENT
  color.a = base.a;
#endif
#endif
  // Discards come last, because the textures above need the neighbouring pixels to choose a mip level.
#ifdef _ALPHATEST_ON
  if (base.a < alphaCutoff) discard;
#endif
}
