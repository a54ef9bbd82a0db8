# Marker at the place to which the character runs: its texture or, without one, a ring.
shader Mobile/MovementClickMarker
queue 3000
property _BaseMap texture white
property _BaseColor vec4 1 1 1 1
property _UseTexture float 0
pass Main blend sourceAlpha restOfSourceAlpha write off cull none
--- vertex
out vec2 uv;
void main() {
  uv = Uv0.xy;
  gl_Position = ClipPosition();
}
--- fragment
in vec2 uv;
out vec4 color;
void main() {
  float ring = 1.0 - smoothstep(0.04, 0.07, abs(length(uv * 2.0 - 1.0) - 0.8));
  color = _BaseColor * mix(vec4(1.0, 1.0, 1.0, ring), texture(_BaseMap, uv), _UseTexture);
}
