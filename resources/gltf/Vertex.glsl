// Vertex stage of all imported surfaces.
out vec4 firstUvs, laterUvs, tint;
out vec3 position, normal;
#ifdef _NORMAL_MAP
out vec4 tangent;
#endif

void main() {
  firstUvs = vec4(Uv0.xy, Uv1.xy);
  laterUvs = vec4(Uv2.xy, Uv3.xy);
  tint = VertexColor * baseColorFactor;
  position = WorldPosition();
  normal = WorldNormal();
#ifdef _NORMAL_MAP
  mat3 turn = mat3(ObjectToWorld);
  tangent = vec4(turn * Tangent.xyz, Tangent.w * sign(determinant(turn)));
#endif
  gl_Position = ClipPosition();
}
