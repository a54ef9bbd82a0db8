// The air over the world. The sky is its colour, and what is far away fades into exactly that.
// The shader declares the globals _AirMiddle, _AirZenith and _AirGlow: colours, with how much of each as alpha.
vec3 AirColor(vec3 direction) {
  vec3 air = mix(FogColor, _AirMiddle.rgb, _AirMiddle.a * smoothstep(0.0, 0.27, direction.y));
  air = mix(air, _AirZenith.rgb, _AirZenith.a * smoothstep(0.16, 0.72, direction.y));
  // The glow is wider than high, and lies lower than the sun.
  float near = max(dot(normalize(direction * vec3(1.0, 1.5, 1.0)), normalize(SunDirection * vec3(1.0, 0.6, 1.0))), 0.0);
  near *= near;
  return mix(air, _AirGlow.rgb, _AirGlow.a * near * near);
}

// The colour of the air between the camera and a place, and its share of what is seen there.
vec4 Haze(vec3 position) {
  float far = FogAmount(position);
  return vec4(AirColor(normalize(position - CameraPosition + vec3(0.0, 1e-4, 0.0))), far * (1.3 - 0.3 * far));
}

// Bends light that is brighter than the screen below 1, so that a sunlit wall keeps its colour.
vec3 Tamed(vec3 light) {
  vec3 over = max(light - 0.55, 0.0);
  return light - over + over * 0.45 / (over + 0.45);
}
