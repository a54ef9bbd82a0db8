# Ground of streamed chunks: a baked texture with a fine detail pattern. Its alpha holds the baked shadow of the evening
# sun: 1 is lit, 0.5 and below full shadow.
shader Mobile/TerrainDetail
tag RenderType Opaque
keywords _TERRAIN_EMISSION
property _BaseMap texture white
property _BaseMap_ST vec4
property _BaseColor vec4 1 1 1 1
property _DetailMap texture grey
property _EmissionMap texture black
property _EmissionMap_ST vec4
property _EmissionColor vec4
property _DepthPush vec4
global _EveningSun vec4
--- vertex
include Mobile/WorldAir
include Mobile/WorldLamps
include Mobile/WorldSurface
out vec2 uv;
void main() {
  uv = Uv0.xy;
  PlaceVertex(WorldNormal(), vec3(0.0));
}
--- fragment
include Mobile/WorldAir
include Mobile/WorldLamps
include Mobile/WorldSurface
in vec2 uv;
out vec4 color;
const float DetailMetres = 4.0;
void main() {
  vec4 baked = texture(_BaseMap, uv * _BaseMap_ST.xy + _BaseMap_ST.zw);
  vec3 surface = baked.rgb * _BaseColor.rgb * (2.0 * texture(_DetailMap, position.xz / DetailMetres).r);
  vec3 light = Lit(surface, BakedSun(min(2.0 - 2.0 * baked.a, 1.0), _EveningSun.xyz));
#ifdef _TERRAIN_EMISSION
  light += texture(_EmissionMap, uv * _EmissionMap_ST.xy + _EmissionMap_ST.zw).rgb * _EmissionColor.rgb;
#endif
  color = vec4(Seen(light), 1.0);
}
