# The air of the world, with the sun and two bands of flat clouds.
shader Mobile/EveningSky
queue 1000
property _CloudColor vec4 color ead6b4a0
global _AirMiddle vec4
global _AirZenith vec4
global _AirGlow vec4
pass Main write 0 cull 0
--- vertex
out vec3 direction;
void main() {
  direction = Position;
  gl_Position = ClipPosition();
}
--- fragment
include Mobile/WorldAir
in vec3 direction;
out vec4 color;

// So many clouds around the horizon, each at its own height. Gives how much of the pixel one covers, and its shade.
vec2 Clouds(float turns, float height, float count, float lowest, float pixel) {
  float which = floor(fract(turns) * count), along = fract(fract(turns) * count) * 2.0 - 1.0;
  float luck = fract(which * 0.618 + lowest * 7.0), above = height - lowest * (1.0 + 0.55 * luck);
  float thickness = lowest * (0.06 + 0.05 * luck) * max(1.0 - along * along * 1.2, 0.0) * (1.0 + 0.25 * sin(along * 9.0 + which));
  float covered = min(above + pixel * 0.5, thickness) - max(above - pixel * 0.5, -0.45 * thickness);
  return clamp(vec2(covered, above - 0.3 * thickness) / pixel + vec2(0.0, 0.5), 0.0, 1.0);
}

void main() {
  vec3 d = normalize(direction), sky = AirColor(d);
  float sun = max(dot(d, SunDirection), 0.0);
  sky = mix(sky, vec3(1.0, 0.9, 0.68), 0.55 * pow(max(sun, 1e-4), 90.0) + 0.45 * smoothstep(0.9990, 0.9993, sun));

  float turns = atan(d.x, d.z) / 6.2831853 + Time * 0.0002, pixel = max(fwidth(d.y), 1e-6);
  vec2 cloud = d.y < 0.28 ? Clouds(turns, d.y, 9.0, 0.165, pixel) : Clouds(turns + 0.04, d.y, 6.0, 0.3, pixel);
  color = vec4(mix(sky, _CloudColor.rgb * mix(vec3(0.9, 0.78, 0.72), vec3(1.05), cloud.y), _CloudColor.a * cloud.x), 1.0);
}
