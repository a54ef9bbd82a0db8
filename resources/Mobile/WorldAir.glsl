// Colour of the air, used both for the sky and for distant objects, which fade into it.
// The alpha of a colour is its strength; for _AirHorizon it is 0 by day and 1 at night.
// _AirSun is the direction of the glow's centre; its fourth number is the strength of twilight.
global _AirHorizon vec4
global _AirMiddle vec4
global _AirZenith vec4
global _AirGlow vec4
global _AirSun vec4

vec3 AirColor(vec3 direction) {
  vec3 air = mix(_AirHorizon.rgb, _AirMiddle.rgb, _AirMiddle.a * smoothstep(0.0, 0.27, direction.y));
  air = mix(air, _AirZenith.rgb, _AirZenith.a * smoothstep(0.16, 0.72, direction.y));
  // The glow is wider than it is high, and even flatter at twilight.
  float near = max(dot(normalize(direction * vec3(1.0, 1.5 + 2.0 * _AirSun.w, 1.0)), _AirSun.xyz), 0.0);
  near *= near;
  return mix(air, _AirGlow.rgb, _AirGlow.a * near * near);
}

// Colour of the air between the camera and `position`; alpha is how much of the object it hides.
vec4 Haze(vec3 position) {
  // Even without fog the air is not completely clear.
  float away = max(distance(position, CameraPosition) - 4.0, 0.0), far = max(FogAmount(position), 0.3 * away / (away + 45.0));
  return vec4(AirColor(normalize(position - CameraPosition + vec3(0.0, 1e-4, 0.0))), 1.0 - (1.0 - far) * (1.0 - far) * (1.0 - 0.5 * far));
}

// Compresses bright light to stay below 1, so that a sunlit wall keeps its colour.
vec3 Tamed(vec3 light) {
  vec3 over = max(light - 0.55, 0.0);
  return light - over + over * 0.45 / (over + 0.45);
}
