# Ground of a region pack: texture layers, blended by weight maps.
#   _TerrainGrid   x, y: world x and z of the weight maps' corner; z, w: 1 / their size in metres
#   _TerrainGrid2  direction towards the sun for which the shadows were baked
#   _LayerU, V     their dot products with the place, relative to that corner, are the texture coordinates. If U is 0,
#                  the colour comes from the single texel at V; if both are 0, from that at the mesh's own coordinates
#   _LayerSlice    slice of the texture, slice of the weight map, mode, and with _TERRAIN_FAST the weight map's channel
#   modes          0 paints over, 1 tints (middle grey changes nothing), 2 is shadow
shader Mobile/TerrainLayers
tag RenderType Opaque
keywords _TERRAIN_FAST
property _LayerDiffuse textures white
property _LayerWeights textures black
property _LayerCount float
property _TerrainGrid vec4
property _TerrainGrid2 vec4
property _LayerU[16] vec4
property _LayerV[16] vec4
property _LayerSlice[16] vec4
property _DepthPush vec4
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

vec3 Diffuse(int layer, vec3 place) {
  vec3 u = _LayerU[layer].xyz, v = _LayerV[layer].xyz;
  float slice = _LayerSlice[layer].x;
  if (u != vec3(0.0)) return texture(_LayerDiffuse, vec3(dot(u, place), dot(v, place), slice)).rgb;
  vec2 at = fract(v == vec3(0.0) ? uv : v.xy);
  return texelFetch(_LayerDiffuse, ivec3(at * vec2(textureSize(_LayerDiffuse, 0).xy), slice), 0).rgb;
}

void main() {
  vec3 place = position - vec3(_TerrainGrid.x, 0.0, _TerrainGrid.y);
  vec3 surface = Diffuse(0, place);
  float shadow = 0.0;
  for (int layer = 1; layer < int(_LayerCount); ++layer) {
    vec4 slice = _LayerSlice[layer];
    vec4 weights = texture(_LayerWeights, vec3(place.xz * _TerrainGrid.zw, slice.y));
#ifdef _TERRAIN_FAST
    float weight = weights[int(slice.w)];
#else
    float weight = weights.r;
#endif
    if (slice.z == 2.0) {
      shadow = max(shadow, weight);
    } else {
      vec3 paint = Diffuse(layer, place);
      surface = mix(surface, slice.z == 0.0 ? paint : surface * paint * 4.6, weight);
    }
  }
  color = vec4(Seen(Lit(surface, BakedSun(shadow, _TerrainGrid2.xyz))), 1.0);
}
