# Tumbling snowflakes. Most fall in a smaller copy of the box near the camera, where they are visible.
shader Mobile/Snow
queue 3100
global _OVRainBox vec4
global _OVRainCenter vec4
global _OVRainFall vec4
global _OVRainColor vec4
pass Main blend sourceAlpha restOfSourceAlpha write off cull none
--- vertex
include Mobile/AirSpecks
out vec4 tint;
out vec2 corner;
void main() {
  const float Lives = 0.25;  // per second. With a longer life, flakes would jump with every gust
  float scale = mix(0.2, 1.0, Uv0.w * Uv0.w * Uv0.w), life = _OVRainCenter.w * Lives + Uv0.z * 61.0, age = fract(life);
  vec3 size = _OVRainBox.xyz * scale, tumble = 0.05 * sin(age * vec3(9.0, 5.0, 7.0) + Position.zxy * 40.0);
  vec3 way = _OVRainFall.xyz * (0.4 * (age - 0.5) / Lives) + tumble;
  vec3 place = Position + fract(floor(life) * vec3(0.618, 0.382, 0.755)) + way / size;
  vec4 flake = InBox(place, mix(CameraPosition, _OVRainCenter.xyz, scale), size);
  float away = length(flake.xyz), radius = max(_OVRainFall.w * mix(0.2, 0.55, scale), PixelSize(away));
  vec3 light = min(Ambient(vec3(0.0, 1.0, 0.0)) * 2.2 + SunColor * 0.4 + 0.12, 1.1);
  tint = vec4(_OVRainColor.rgb * light, _OVRainColor.a * flake.w * smoothstep(0.12, 0.45, away) * min(8.0 * min(age, 1.0 - age), 1.0));
  corner = vec2(Uv0.x, Uv0.y * 2.0 - 1.0);
  gl_Position = Uv0.z > _OVRainBox.w ? vec4(0.0) : ToClip(flake.xyz + Facing(corner) * radius);
}
--- fragment
in vec4 tint;
in vec2 corner;
out vec4 color;
void main() { color = vec4(tint.rgb, tint.a * clamp(2.2 - 2.2 * dot(corner, corner), 0.0, 1.0)); }
