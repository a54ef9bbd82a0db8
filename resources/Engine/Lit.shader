# Matt surfaces lit by sun and sky: texture, colour and vertex colours multiply.
shader Engine/Lit
tag RenderType Opaque
keywords _ALPHATEST_ON
property _BaseMap texture white
property _BaseMap_ST vec4 1 1 0 0
instance _BaseColor vec4 1 1 1 1
property _EmissionColor vec4 0 0 0 0
property _Cutoff float 0.5
property _SrcBlend blend one
property _DstBlend blend zero
property _ZWrite write on
property _Cull cull back
pass Main blend _SrcBlend _DstBlend write _ZWrite cull _Cull
pass ShadowCaster cull _Cull
--- vertex
out vec2 uv;
out vec4 tint;
out vec3 position, normal;
void main() {
  uv = Uv0.xy * _BaseMap_ST.xy + _BaseMap_ST.zw;
  tint = VertexColor * _BaseColor;
  position = WorldPosition();
  normal = WorldNormal();
  gl_Position = ClipPosition();
}
--- fragment
in vec2 uv;
in vec4 tint;
in vec3 position, normal;
out vec4 color;
void main() {
  vec4 surface = texture(_BaseMap, uv) * tint;
#ifdef _ALPHATEST_ON
  if (surface.a < _Cutoff) discard;
#endif
#ifdef PASS_Main
  vec3 facing = normalize(gl_FrontFacing ? normal : -normal);
  vec3 lit = surface.rgb * (Sunlight(position, facing) + Ambient(facing)) + _EmissionColor.rgb;
  color = vec4(Fogged(lit, position), _DstBlend == 0.0 ? 1.0 : surface.a);
#endif
}
