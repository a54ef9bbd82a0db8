# Many actors in one draw, posed by _CrowdBones. A row of this texture is one frame; three texels hold a slot's matrix.
# Uv3 is (slot, slot, weight, weight). A frame vector is (row, row, weight of the second row, weight of frame B).
shader Mobile/CrowdSkin
tag RenderType Opaque
keywords _ALPHATEST_ON
property _BaseMap texture white
property _BaseMap_ST vec4 1 1 0 0
property _BaseColor vec4 1 1 1 1
property _Cutoff float 0.5
property _Cull cull back
property _CrowdBones texture black
instance _CrowdFrameA vec4
instance _CrowdFrameB vec4
instance _CrowdTint vec4
pass Main cull _Cull
--- vertex
out vec2 uv;
out vec4 tint;
out vec3 position, normal;
mat3x4 Slot(float slot, float row) {
  ivec2 at = ivec2(int(slot + 0.5) * 3, int(row + 0.5));
  return mat3x4(texelFetch(_CrowdBones, at, 0), texelFetch(_CrowdBones, at + ivec2(1, 0), 0),
                texelFetch(_CrowdBones, at + ivec2(2, 0), 0));
}
mat3x4 Row(float row) {
  mat3x4 skin = Slot(Uv3.x, row) * Uv3.z;
  if (Uv3.w > 0.0) skin += Slot(Uv3.y, row) * Uv3.w;
  return skin;
}
mat3x4 Frame(vec4 frame) { return Row(frame.x) * (1.0 - frame.z) + Row(frame.y) * frame.z; }
void main() {
  mat3x4 skin = Frame(_CrowdFrameA);
  if (_CrowdFrameA.w > 0.0) skin = skin * (1.0 - _CrowdFrameA.w) + Frame(_CrowdFrameB) * _CrowdFrameA.w;
  uv = Uv0.xy * _BaseMap_ST.xy + _BaseMap_ST.zw;
  tint = _BaseColor * _CrowdTint;
  position = (ObjectToWorld * vec4(vec4(Position, 1.0) * skin, 1.0)).xyz;
  normal = mat3(ObjectToWorld) * (vec4(Normal, 0.0) * skin);
  gl_Position = ViewProjection * vec4(position, 1.0);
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
#ifdef _ALPHATEST_ON
  if (surface.a < _Cutoff) discard;
#endif
  vec3 facing = normalize(gl_FrontFacing ? normal : -normal);
  color = vec4(LitFigure(surface.rgb, position, facing), 1.0);
}
