# A veil of one colour that fades as its vertices do, above a bright hem.
shader Mobile/ZoneWall
queue 3000
property _BaseColor vec4 1 1 1 1
pass Main blend sourceAlpha restOfSourceAlpha write off cull none
--- vertex
out vec4 tint;
void main() {
  tint = VertexColor;
  gl_Position = ClipPosition();
}
--- fragment
in vec4 tint;
out vec4 color;
void main() { color = _BaseColor * vec4(tint.rgb, tint.a + 1.6 * smoothstep(0.94, 0.97, tint.a)); }
