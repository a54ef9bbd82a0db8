# Flat replacement for a distant tree of a region pack. It keeps its stored orientation and does not turn to the camera.
shader Mobile/PackImpostor
queue 2450
tag RenderType TransparentCutout
property _BaseArray textures white
property _BaseSlice float
property _Cutoff float 0.5
property _DepthPush vec4
property _DetailFade float
pass Main cull none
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
include Mobile/DetailFade
in vec2 uv;
out vec4 color;
void main() {
  vec4 surface = texture(_BaseArray, vec3(uv, _BaseSlice));
  if (surface.a < _Cutoff || FadedOut()) discard;
  color = vec4(Seen(surface.rgb * Light(1.0)), 1.0);
}
