/*
 * Makes faceted ground by joining a grid of points into two triangles a cell, and uses this for a
 * distant range. A point is asked for again by each cell that touches it, so the callback must
 * give the same answer every time.
 */
#include "sample_world/land.h"

#include <algorithm>

namespace modelling {

void CarveGround(Carver& c, int columns, int rows, const std::function<Vec3(int, int)>& point) {
  for (int j = 0; j < rows; ++j) {
    for (int i = 0; i < columns; ++i) {
      const std::array<Vec3, 4> p{point(i, j), point(i, j + 1), point(i + 1, j + 1), point(i + 1, j)};
      // The diagonal alternates like a chessboard, which avoids a visible grain.
      const int first = (i + j) % 2;
      c.Triangle(p[first], p[first + 1], p[first + 2]);
      c.Triangle(p[first], p[first + 2], p[(first + 3) % 4]);
    }
  }
}

Shape Ridge(float z, float left, float right, const std::vector<float>& peaks, uint32_t color) {
  constexpr int StepsPerPeak = 4, Rows = 6;
  const int columns = (int(peaks.size()) - 1) * StepsPerPeak;
  const float step = (right - left) / columns;
  Carver c(6);
  c.variation = 0.07f;
  c.Paint(color);
  CarveGround(c, columns, Rows, [&](int i, int j) {
    // Seeded by the grid position, so neighbouring cells get the same jitter and no cracks open.
    Dice dice(uint32_t(i * 131 + j * 17 + z));
    // The last column belongs to the last pair: with 3 peaks, column 8 blends peaks 1 and 2 by 8 /
    // 4 - 1 = 1. At least two peaks are needed.
    const size_t peak = std::min<size_t>(i / StepsPerPeak, peaks.size() - 2);
    const float crest = Mix(peaks[peak], peaks[peak + 1], float(i) / StepsPerPeak - peak), up = float(j) / Rows;
    return Vec3(left + (i + dice(-0.35f, 0.35f)) * step, crest * std::pow(up, 1.25f) * dice(0.94f, 1.05f),
                z - (1 - up) * z * 0.2f + dice(-0.5f, 0.5f) * step);
  });
  return c.shape;
}

}  // namespace modelling
