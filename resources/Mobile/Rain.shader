# Streaks of rain. Most fall in a smaller copy of the box near the camera, where they are visible.
shader Mobile/Rain
queue 3100
global _OVRainBox vec4
global _OVRainCenter vec4
global _OVRainFall vec4
global _OVRainColor vec4
pass Main blend sourceAlpha restOfSourceAlpha write off cull none
--- vertex
include Mobile/AirSpecks
out vec4 tint;
out float across;
void main() {
  float scale = mix(0.16, 1.0, Uv0.w * Uv0.w * Uv0.w);
  vec3 size = _OVRainBox.xyz * scale, fall = _OVRainFall.xyz * mix(0.45, 0.8, scale);
  // A drop lives for only a second, so that a change of wind does not make drops jump.
  float life = _OVRainCenter.w + Uv0.z * 61.0;
  vec3 place = Position + fract(floor(life) * vec3(0.618, 0.382, 0.755)) + fall * fract(life) / size;
  vec4 drop = InBox(place, mix(CameraPosition, _OVRainCenter.xyz, scale), size);
  float away = length(drop.xyz), width = max(0.0012, PixelSize(away) * 0.7);
  vec3 side = normalize(cross(fall, drop.xyz) + 1e-6);
  vec3 light = min(Ambient(vec3(0.0, 1.0, 0.0)) * 1.6 + 0.1, 1.0);
  tint = vec4(_OVRainColor.rgb * light, _OVRainColor.a * drop.w * smoothstep(0.15, 0.6, away) * (0.9 - 0.75 * Uv0.y) / (1.0 + 0.12 * away));
  across = Uv0.x;
  gl_Position = Uv0.z > _OVRainBox.w ? vec4(0.0) : ToClip(drop.xyz - fall * (_OVRainFall.w * 0.55 * Uv0.y) + side * (width * Uv0.x));
}
--- fragment
in vec4 tint;
in float across;
out vec4 color;
void main() { color = vec4(tint.rgb, tint.a * (1.0 - across * across)); }
