// The air over the world. The sky is its colour, and what is far away fades into exactly that.
// Colours have how much of each as alpha, but the horizon how far it is night.
// _AirSun is the middle of the glow, and how far it is twilight.
global _AirHorizon vec4
global _AirMiddle vec4
global _AirZenith vec4
global _AirGlow vec4
global _AirSun vec4

vec3 AirColor(vec3 direction) {
  vec3 air = mix(_AirHorizon.rgb, _AirMiddle.rgb, _AirMiddle.a * smoothstep(0.0, 0.27, direction.y));
  air = mix(air, _AirZenith.rgb, _AirZenith.a * smoothstep(0.16, 0.72, direction.y));
  // The glow is wider than high, and at twilight flatter still.
  float near = max(dot(normalize(direction * vec3(1.0, 1.5 + 2.0 * _AirSun.w, 1.0)), _AirSun.xyz), 0.0);
  near *= near;
  return mix(air, _AirGlow.rgb, _AirGlow.a * near * near);
}

// The colour of the air between the camera and a place, and its share of what is seen there.
vec4 Haze(vec3 position) {
  // Even without haze the air is not quite clear.
  float away = max(distance(position, CameraPosition) - 4.0, 0.0), far = max(FogAmount(position), 0.3 * away / (away + 45.0));
  return vec4(AirColor(normalize(position - CameraPosition + vec3(0.0, 1e-4, 0.0))), 1.0 - (1.0 - far) * (1.0 - far) * (1.0 - 0.5 * far));
}

// Bends light that is brighter than the screen below 1, so that a sunlit wall keeps its colour.
vec3 Tamed(vec3 light) {
  vec3 over = max(light - 0.55, 0.0);
  return light - over + over * 0.45 / (over + 0.45);
}
