// Quads scattered in a box. Position is a seed in the unit cube; Uv0 holds the corner, a rank and a random number.

// `place` repeats endlessly. Returns the way from the camera to the copy inside the box; w fades at the box's sides.
vec4 InBox(vec3 place, vec3 centre, vec3 size) {
  vec3 within = fract(place - fract(centre / size) + 0.5) - 0.5, depth = 0.5 - abs(within);
  return vec4(centre - CameraPosition + within * size, min(min(depth.x, min(depth.y, depth.z)) * 10.0, 1.0));
}

vec3 ScreenAxis(int axis) { return vec3(ViewProjection[0][axis], ViewProjection[1][axis], ViewProjection[2][axis]); }
// Size of a pixel in metres at the distance `away`.
float PixelSize(float away) { return 2.0 * away / (ScreenSize.y * length(ScreenAxis(1))); }
vec3 Facing(vec2 corner) { return normalize(ScreenAxis(0)) * corner.x + normalize(ScreenAxis(1)) * corner.y; }
