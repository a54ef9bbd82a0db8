# Objects of a region pack. A slice of -1 means no texture. With _PACK_ATLAS, tint and slice come from the vertices.
shader OrvessaAndroid/PackObject
tag RenderType Opaque
keywords _ALPHATEST_ON _FOLIAGE _PACK_ATLAS
property _BaseArray textures white
property _BaseSlice float -1
property _BaseColor vec4 1 1 1 1
property _EmissionArray textures white
property _EmissionSlice float -1
property _EmissionColor vec4 0 0 0 1
property _Cutoff float 0.5
property _Cull cull back
property _SrcBlend blend one
property _DstBlend blend zero
property _ZWrite write on
property _DepthPush vec4
property _DetailFade float
pass Main blend _SrcBlend _DstBlend write _ZWrite cull _Cull
pass ShadowCaster cull _Cull
--- vertex
include Mobile/WorldAir
include Mobile/WorldLamps
include Mobile/WorldSurface
out vec2 uv;
#ifdef _PACK_ATLAS
flat out vec4 tint;
flat out float slice;
#endif
void main() {
  uv = Uv0.xy;
#ifdef _PACK_ATLAS
  tint = VertexColor;
  slice = Uv1.x;
#endif
#ifdef _FOLIAGE
  // Treetops sway more the higher they are, and some sunlight passes through to the far side.
  float phase = Time * 0.9 + dot(ObjectToWorld[3].xz, vec2(0.7, 0.4)) + Position.y;
  PlaceVertex(WorldNormal(), vec3(sin(phase), 0.0, cos(phase * 0.77)) * min(Position.y, 3.0) * 0.004);
  facing.w = facing.w * 0.92 + 0.08;
#else
  PlaceVertex(WorldNormal(), vec3(0.0));
#endif
}
--- fragment
include Mobile/WorldAir
include Mobile/WorldLamps
include Mobile/WorldSurface
include Mobile/DetailFade
in vec2 uv;
#ifdef _PACK_ATLAS
flat in vec4 tint;
flat in float slice;
#else
#define tint _BaseColor
#define slice _BaseSlice
#endif
out vec4 color;
void main() {
  vec4 surface = texture(_BaseArray, vec3(uv, slice)) * tint;
#ifdef _ALPHATEST_ON
  if (surface.a < _Cutoff || FadedOut()) discard;
#endif
#ifdef PASS_Main
  vec3 glow = _EmissionColor.rgb;
  if (_EmissionSlice >= 0.0) glow *= texture(_EmissionArray, vec3(uv, _EmissionSlice)).rgb;
  color = vec4(Seen(Lit(surface.rgb, 1.0) + glow), _DstBlend == 0.0 ? 1.0 : surface.a);
#endif
}
