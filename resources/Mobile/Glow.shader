# Soft halos. Position holds the corner and the glow's index. _OVGlows has two vectors per glow: place and radius, then
# colour and phase.
shader Mobile/Glow
queue 3050
global _OVGlows[64] vec4
global _OVGlowParams vec4    # time, distance of the near fade, start and length of the far fade
pass Main blend one one write off cull none
--- vertex
include Mobile/AirSpecks
out vec3 tint;
out vec2 corner;
void main() {
  vec4 place = _OVGlows[2 * int(Position.z)], light = _OVGlows[2 * int(Position.z) + 1];
  vec3 centre = place.xyz - CameraPosition;
  float away = max(length(centre), 0.01), flicker = 0.94 + 0.06 * sin(_OVGlowParams.x * 9.424778 + light.w);
  tint = light.rgb * flicker * smoothstep(_OVGlowParams.y, 2.0 * _OVGlowParams.y, away) *
         (1.0 - clamp((away - _OVGlowParams.z) / _OVGlowParams.w, 0.0, 1.0));
  corner = Position.xy;
  // Drawn closer and smaller, so that the ground does not cut off the halo.
  gl_Position = ToClip((centre + Facing(corner) * place.w) * max(1.0 - 0.7 * place.w / away, 0.3));
}
--- fragment
in vec3 tint;
in vec2 corner;
out vec4 color;
void main() {
  float left = max(1.0 - length(corner), 0.0);
  color = vec4(tint * (left * left * left), 0.0);
}
