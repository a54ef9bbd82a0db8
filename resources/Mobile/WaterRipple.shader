# Ring on water with a fainter one inside. The red channel of the vertices is its progress from 0 to 1.
shader Mobile/WaterRipple
queue 2995
pass Main blend sourceAlpha restOfSourceAlpha write off cull none
--- vertex
out vec4 ring;
out vec3 light;
void main() {
  ring = vec4(Uv0.xy, VertexColor.r, VertexColor.a * (1.0 - FogAmount(WorldPosition())));
  light = min(Ambient(vec3(0.0, 1.0, 0.0)) * 1.3 + SunColor * 0.2, 0.9);
  gl_Position = ClipPosition();
}
--- fragment
in vec4 ring;
in vec3 light;
out vec4 color;
void main() {
  float radius = length(ring.xy), width = mix(0.08, 0.03, ring.z);
  float crests = 1.45 - smoothstep(0.4 * width, width, abs(radius - 0.9)) - 0.45 * smoothstep(0.2 * width, 0.7 * width, abs(radius - 0.66));
  color = vec4(light, 0.6 * crests * ring.w);
}
