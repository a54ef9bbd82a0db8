# Dust specks that drift and rise.
shader Mobile/Motes
queue 3090
global _OVMoteBox vec4
global _OVMoteCenter vec4
global _OVMoteParams vec4    # radius, wander, blink, rise
global _OVMoteColor vec4
pass Main blend one one write off cull none
--- vertex
include Mobile/AirSpecks
out vec3 tint;
out vec2 corner;
void main() {
  const float Lives = 1.0 / 30.0;  // per second
  float scale = mix(0.3, 1.0, Uv0.w * Uv0.w), age = fract(_OVMoteCenter.w * Lives + Uv0.z * 61.0);
  vec3 size = _OVMoteBox.xyz * scale, wander = sin(age * vec3(7.0, 4.0, 5.5) + Position.zxy * 40.0) * _OVMoteParams.y * 0.5;
  vec4 mote = InBox(Position + (wander + vec3(0.0, _OVMoteParams.w * age / Lives, 0.0)) / size, mix(CameraPosition, _OVMoteCenter.xyz, scale), size);
  float away = length(mote.xyz), blink = 1.0 - _OVMoteParams.z * (0.5 + 0.5 * sin(age * 90.0));
  // Motes appear one by one as _OVMoteBox.w, the share that is shown, grows.
  float there = clamp((_OVMoteBox.w - Uv0.z) * 20.0, 0.0, 1.0) * min(8.0 * min(age, 1.0 - age), 1.0);
  tint = _OVMoteColor.rgb * (_OVMoteColor.a * mote.w * blink * there * smoothstep(0.3, 0.9, away));
  corner = vec2(Uv0.x, Uv0.y * 2.0 - 1.0);
  gl_Position = ToClip(mote.xyz + Facing(corner) * (_OVMoteParams.x * 0.6 * scale));
}
--- fragment
in vec3 tint;
in vec2 corner;
out vec4 color;
void main() { color = vec4(tint * max(1.0 - dot(corner, corner), 0.0), 0.0); }
