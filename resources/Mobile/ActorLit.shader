# Fully matt actors. Materials of gltf/MetallicRoughness switch to this shader, so the properties have the same names.
shader Mobile/ActorLit
tag RenderType Opaque
keywords _ALPHATEST_ON _TEXTURE_TRANSFORM
property baseColorTexture texture white
property baseColorTexture_ST vec4 1 1 0 0
property baseColorFactor vec4 1 1 1 1
property alphaCutoff float 0.5
property _Cull cull back
pass Main cull _Cull
pass ShadowCaster cull _Cull
--- vertex
out vec2 uv;
out vec4 tint;
out vec3 position, normal;
void main() {
  uv = Uv0.xy;
#ifdef _TEXTURE_TRANSFORM
  uv = uv * baseColorTexture_ST.xy + baseColorTexture_ST.zw;
#endif
  tint = VertexColor * baseColorFactor;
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
  vec4 surface = texture(baseColorTexture, uv) * tint;
#ifdef _ALPHATEST_ON
  if (surface.a < alphaCutoff) discard;
#endif
#ifdef PASS_Main
  vec3 facing = normalize(gl_FrontFacing ? normal : -normal);
  color = vec4(LitFigure(surface.rgb, position, facing), 1.0);
#endif
}
