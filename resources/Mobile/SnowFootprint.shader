# Bootprint that darkens the ground. Uv0: across, along, the time of the step, and 1 where snow never melts.
shader Mobile/SnowFootprint
queue 2600
global _OVPrintClock vec4    # the time now, the lifetime of a print
global _OVSnow vec4
pass Main blend destinationColor zero write off cull none
--- vertex
out vec3 print;
void main() {
  float left = 1.0 - (_OVPrintClock.x - Uv0.z) / max(_OVPrintClock.y, 1.0), snow = max(Uv0.w, smoothstep(0.05, 0.3, _OVSnow.x));
  print = vec3(Uv0.xy, smoothstep(0.0, 0.6, left) * snow * (1.0 - FogAmount(WorldPosition())));
  gl_Position = ToClip(FromCamera() * 0.99);
}
--- fragment
in vec3 print;
out vec4 color;
void main() {
  float sole = length((print.xy - vec2(0.05, 0.35)) / vec2(0.95, 0.65)), heel = length((print.xy - vec2(0.0, -0.62)) / vec2(0.75, 0.38));
  float pressed = 1.0 - smoothstep(0.7, 1.0, min(sole, heel));
  color = vec4(mix(vec3(1.0), vec3(0.42, 0.5, 0.62), pressed * print.z), 1.0);
}
