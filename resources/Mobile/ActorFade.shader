# Replaces all materials of an actor while it fades. It writes depth, so that the inside of the figure stays hidden.
shader Mobile/ActorFade
queue 3000
tag RenderType Transparent
property _BaseMap texture white
property _BaseMap_ST vec4 1 1 0 0
property _BaseColor vec4 1 1 1 1
property _Cutoff float 0
property _Alpha float 0
pass Main blend sourceAlpha restOfSourceAlpha write on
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
include Mobile/WorldAir
include Mobile/WorldLamps
include Mobile/FigureLight
in vec2 uv;
in vec4 tint;
in vec3 position, normal;
out vec4 color;
void main() {
  vec4 surface = texture(_BaseMap, uv) * tint;
  if (surface.a < _Cutoff || _Alpha <= 0.0) discard;
  vec3 facing = normalize(normal);
  color = vec4(LitFigure(surface.rgb, position, facing), _Alpha);
}
