# Matt surfaces of streamed chunks.
shader Mobile/WorldLit
tag RenderType Opaque
keywords _ALPHATEST_ON
property _BaseMap texture white
property _BaseMap_ST vec4
property _BaseColor vec4 1 1 1 1
property _Cutoff float 0.5
property _Cull cull back
property _DepthPush vec4
pass Main cull _Cull
pass ShadowCaster cull _Cull
--- vertex
include Mobile/WorldAir
include Mobile/WorldLamps
include Mobile/WorldSurface
out vec2 uv;
void main() {
  uv = Uv0.xy * _BaseMap_ST.xy + _BaseMap_ST.zw;
  PlaceVertex(WorldNormal(), vec3(0.0));
}
--- fragment
include Mobile/WorldAir
include Mobile/WorldLamps
include Mobile/WorldSurface
in vec2 uv;
out vec4 color;
void main() {
  vec4 surface = texture(_BaseMap, uv) * _BaseColor;
#ifdef _ALPHATEST_ON
  if (surface.a < _Cutoff) discard;
#endif
#ifdef PASS_Main
  color = vec4(Seen(Lit(surface.rgb, 1.0)), 1.0);
#endif
}
