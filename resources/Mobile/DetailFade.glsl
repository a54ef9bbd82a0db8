// Cross-fade between two levels of detail: each draws its share of the pixels, in a fine pattern. The shader declares
// _DetailFade, which a DetailGroup sets.
bool FadedOut() {
  if (_DetailFade == 0.0) return false;
  float pattern = fract(dot(gl_FragCoord.xy, vec2(0.75487767, 0.56984029)));
  return (pattern < abs(_DetailFade)) != (_DetailFade > 0.0);
}
