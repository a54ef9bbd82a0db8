# Surfaces without lighting: texture, colour and vertex colours multiply.
shader Engine/Unlit
tag RenderType Opaque
keywords _ALPHATEST_ON _FOG_OFF _ON_SCREEN    # _ON_SCREEN: for passes on the screen itself
property _BaseMap texture white
property _BaseMap_ST vec4 1 1 0 0
instance _BaseColor vec4 1 1 1 1
property _Cutoff float 0.5
property _SrcBlend blend one
property _DstBlend blend zero
property _ZTest test lessOrEqual
property _ZWrite write on
property _Cull cull back
pass Main blend _SrcBlend _DstBlend test _ZTest write _ZWrite cull _Cull
pass ShadowCaster cull _Cull
--- vertex
out vec2 uv;
out vec4 tint;
out vec3 position;
void main() {
  uv = Uv0.xy * _BaseMap_ST.xy + _BaseMap_ST.zw;
  tint = VertexColor * _BaseColor;
  position = WorldPosition();
  gl_Position = ClipPosition();
}
--- fragment
in vec2 uv;
in vec4 tint;
in vec3 position;
out vec4 color;
void main() {
  color = texture(_BaseMap, uv) * tint;
#ifdef _ALPHATEST_ON
  if (color.a < _Cutoff) discard;
#endif
#ifndef _FOG_OFF
  color = Fogged(color, position);
#endif
#ifdef _ON_SCREEN
  color = ToScreen(color);
#endif
}
