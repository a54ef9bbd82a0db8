# Lines of which arrows are drawn. _Core whitens their middle.
shader Mobile/CombatFeedback
queue 3000
property _BaseColor vec4 1 1 1 1
property _Core float 0
pass Main blend sourceAlpha restOfSourceAlpha write off cull none
--- vertex
out float across;
void main() {
  across = Uv0.y * 2.0 - 1.0;
  gl_Position = ClipPosition();
}
--- fragment
in float across;
out vec4 color;
void main() {
  color = vec4(mix(_BaseColor.rgb, vec3(1.0), _Core * (1.0 - abs(across))), _BaseColor.a);
}
