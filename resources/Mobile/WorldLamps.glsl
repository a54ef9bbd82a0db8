// Lamps near the player. _Lamps holds the place and reach of each; _LampLight their colour and the number of lit lamps.
// _GLOOM is off on a fair day: no lamp is lit, nothing is wet or covered with snow, and the shaders are shorter.
keywords _GLOOM
global _Lamps[8] vec4
global _LampLight vec4

vec3 LampLight(vec3 position, vec3 normal) {
  float sum = 0.0;
#ifdef _GLOOM
  for (int i = 0; i < int(_LampLight.w); ++i) {
    vec3 to = _Lamps[i].xyz - position;
    float squared = dot(to, to) + 0.004, left = max(1.0 - squared / (_Lamps[i].w * _Lamps[i].w), 0.0);
    float facing = max(0.2 + 0.8 * dot(normal, to) * inversesqrt(squared), 0.0);
    sum += left * left * facing * _Lamps[i].w / (2.2 + 3.0 * squared);
  }
#endif
  return _LampLight.rgb * sum;
}

// Reflections of the lamps in wet ground and water, stretched towards the camera.
vec3 LampImages(vec3 position, vec3 mirrored) {
  float sum = 0.0;
#ifdef _GLOOM
  for (int i = 0; i < int(_LampLight.w); ++i) {
    vec3 off = (normalize(_Lamps[i].xyz - position) - mirrored) * vec3(24.0, 4.5, 24.0);
    float spread = 1.0 + dot(off, off);
    sum += min(_Lamps[i].w * 0.4, 1.0) / (spread * spread);
  }
#endif
  return _LampLight.rgb * sum;
}
