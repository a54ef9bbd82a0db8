# Sky of three colours from the horizon up, a glow around the sun, and five flat clouds. The defaults show an evening.
shader Engine/GradientSky
queue 1000
property _HorizonColor vec4 color e3c49a
property _MiddleColor vec4 color a9b9b2
property _ZenithColor vec4 color 5f8496
property _GlowColor vec4 color f0c58a8c       # alpha: its strength at the sun
property _CloudColor vec4 color ead6b480      # alpha 0: no clouds
property _Heights vec4 0.224 0.16 0.68 0      # sines of the heights: middle full, zenith begins, zenith full
property _GlowSharpness float 9
pass Main write off cull none
--- vertex
out vec3 direction;
void main() {
  direction = Position;
  gl_Position = ClipPosition();
}
--- fragment
in vec3 direction;
out vec4 color;

// Per cloud: bearing from +z, sine of the height, half the length, thickness.
const vec4 Clouds[5] = vec4[](vec4(-0.30, 0.205, 0.42, 0.016), vec4(0.34, 0.262, 0.50, 0.020),
                              vec4(-0.02, 0.335, 0.36, 0.014), vec4(0.62, 0.160, 0.30, 0.010),
                              vec4(-0.72, 0.290, 0.40, 0.020));

void main() {
  vec3 d = normalize(direction);
  vec3 sky = mix(_HorizonColor.rgb, _MiddleColor.rgb, smoothstep(0.0, _Heights.x, d.y));
  sky = mix(sky, _ZenithColor.rgb, smoothstep(_Heights.y, _Heights.z, d.y));

  // The glow is wider than it is high, and centred below the sun.
  float near = dot(normalize(d * vec3(1.0, 1.6, 1.0)), normalize(SunDirection * vec3(1.0, 0.65, 1.0)));
  sky = mix(sky, _GlowColor.rgb, _GlowColor.a * pow(max(near, 1e-4), _GlowSharpness));

  float bearing = atan(d.x, d.z), pixel = max(fwidth(d.y), 1e-6);
  for (int i = 0; i < Clouds.length(); ++i) {
    vec4 cloud = Clouds[i];
    float along = (bearing - cloud.x) / cloud.z, above = d.y - cloud.y;
    float thickness = cloud.w * max(1.0 - along * along, 0.0) * (1.0 + 0.25 * sin(bearing * 23.0 + cloud.y * 90.0));
    float covered = clamp((min(above + pixel * 0.5, thickness) - max(above - pixel * 0.5, -0.45 * thickness)) / pixel, 0.0, 1.0);
    vec3 shade = mix(vec3(0.84, 0.77, 0.73), vec3(1.0), clamp((above - 0.35 * thickness) / pixel + 0.5, 0.0, 1.0));
    sky = mix(sky, _CloudColor.rgb * shade, _CloudColor.a * covered);
  }
  color = vec4(sky, 1.0);
}
