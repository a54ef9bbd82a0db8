// The lamps near the player: the place and reach of each; their light, and how many are lit.
// _GLOOM is off on a fair day: then no lamp is lit, nothing is wet or snowed on, and the shaders are shorter.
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

// Their images in wet ground and in water, which are drawn out towards the eye.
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
