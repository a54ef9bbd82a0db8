# The town's video screen, which is unlit.
shader Mobile/CinemaScreen
property _MainTex texture black
pass Main cull none
--- vertex
out vec2 uv;
void main() {
  uv = Uv0.xy;
  gl_Position = ClipPosition();
}
--- fragment
in vec2 uv;
out vec4 color;
void main() { color = vec4(texture(_MainTex, uv).rgb, 1.0); }
