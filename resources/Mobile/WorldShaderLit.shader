# Statues and crystals: a matt texture with a moving sheen where a mask allows it.
shader Mobile/WorldShaderLit
tag RenderType Opaque
keywords _ALPHATEST_ON
property _BaseMap texture white
property _SpecMap texture black
property _SpecMask texture white
property _SpecPan vec4
property _SelfIllum float
property _Cutoff float 0.5
property _Cull cull back
property _SrcBlend blend one
property _DstBlend blend zero
property _ZWrite write on
property _DepthPush vec4
pass Main blend _SrcBlend _DstBlend write _ZWrite cull _Cull
--- vertex
include Mobile/WorldAir
include Mobile/WorldLamps
include Mobile/WorldSurface
out vec4 uv;
void main() {
  uv = vec4(Uv0.xy, Uv0.xy + fract(_SpecPan.xy * Time));
  PlaceVertex(WorldNormal(), vec3(0.0));
}
--- fragment
include Mobile/WorldAir
include Mobile/WorldLamps
include Mobile/WorldSurface
in vec4 uv;
out vec4 color;
void main() {
  vec4 surface = texture(_BaseMap, uv.xy);
#ifdef _ALPHATEST_ON
  if (surface.a < _Cutoff) discard;
#endif
  vec3 sheen = texture(_SpecMap, uv.zw).rgb * texture(_SpecMask, uv.xy).rgb;
  color = vec4(Seen(surface.rgb * mix(Light(1.0), vec3(1.0), _SelfIllum) + sheen), _DstBlend == 0.0 ? 1.0 : surface.a);
}
