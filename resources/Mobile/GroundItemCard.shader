# Icon of an item on the ground. It is unlit, so that players also find it at night.
shader Mobile/GroundItemCard
queue 2450
tag RenderType TransparentCutout
property _MainTex texture white
property _MainTex_ST vec4
pass Main cull none
--- vertex
out vec2 uv;
void main() {
  uv = Uv0.xy * _MainTex_ST.xy + _MainTex_ST.zw;
  gl_Position = ClipPosition();
}
--- fragment
in vec2 uv;
out vec4 color;
void main() {
  vec4 icon = texture(_MainTex, uv);
  if (icon.a < 0.5) discard;
  color = vec4(icon.rgb, 1.0);
}
