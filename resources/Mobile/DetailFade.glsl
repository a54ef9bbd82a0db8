// While one level of detail gives way to another, each draws its share of a fine pattern of pixels. The shader declares
// _DetailFade, which a DetailGroup sets.
bool FadedOut() {
  if (_DetailFade == 0.0) return false;
  float pattern = fract(dot(gl_FragCoord.xy, vec2(0.75487767, 0.56984029)));
  return (pattern < abs(_DetailFade)) != (_DetailFade > 0.0);
}
