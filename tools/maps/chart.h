#pragma once

#include <algorithm>
#include <vector>

#include "maps/plans.h"
#include "modelling/base.h"
#include "modelling/raster.h"

namespace modelling::maps {

inline const Vec3 Ink = Rgb(0x1b2426), Linen = Rgb(0xf1ebdf), Lamp = Rgb(0xf2b867);

/// Maps are lit from the upper left. x runs east, y south, z up.
inline const Vec3 TowardsLight = glm::normalize(Vec3(-0.55f, -0.5f, 0.72f));
/// The light on a facet; white on a level one. Shade is blue, and what faces the light is warm.
Vec3 LightOn(Vec3 normal);

template <class T>
struct Grid {
  Grid(int width, int height, T value = {}) : width(width), height(height), cells(size_t(width) * height, value) {}

  /// Positions outside return the value of the nearest edge.
  T& operator()(int x, int y) {
    return cells[size_t(std::clamp(y, 0, height - 1)) * width + std::clamp(x, 0, width - 1)];
  }
  const T& operator()(int x, int y) const { return const_cast<Grid&>(*this)(x, y); }
  void ForEach(auto visit) {
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) visit(x, y, cells[size_t(y) * width + x]);
    }
  }

  int width, height;
  std::vector<T> cells;
};

/// Turns zeros and huge numbers into the distance from the nearest zero, in cells.
void SpreadDistance(Grid<float>& grid);
void Blur(Grid<float>& grid, int radius);

/// A map while it is painted. Places are its pixels.
class Chart : public Grid<Vec3> {
 public:
  Chart(const MapFrame& frame, int columns);

  glm::dvec2 ToServer(Vec2 pixel) const { return origin + glm::dvec2(pixel) * double(unitsInPixel); }
  Vec2 ToPixel(double x, double y) const { return Vec2(glm::dvec2(x, y) - origin) / unitsInPixel; }

  void Wash(int x, int y, Vec3 color, float share) { (*this)(x, y) = glm::mix((*this)(x, y), color, Saturate(share)); }
  /// Draws a line with round ends.
  void Line(Vec2 from, Vec2 to, float thickness, Vec3 color, float opacity = 1);
  void Ring(Vec2 center, float radius, float thickness, Vec3 color, float opacity = 1);
  void Triangle(Vec2 a, Vec2 b, Vec2 c, Vec3 color, float opacity = 1);
  void CompassRose(Vec2 center, float radius);
  /// Each pixel is the mean of so many in each direction.
  Raster ToRaster(int samples = 1) const;

  const glm::dvec2 origin;
  const float unitsInPixel;

 private:
  /// Paints where `outside`, the distance from a shape's edge, is below 0.
  void Cover(Vec2 low, Vec2 high, Vec3 color, float opacity, auto outside);
};

/// The colour of water at a distance in pixels from the shore, along which a few pale lines run, `spacing` apart.
Vec3 WaterColor(float fromShore, float spacing);

}  // namespace modelling::maps
