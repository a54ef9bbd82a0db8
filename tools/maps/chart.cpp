/*
 * Paints a map as a grid of colours and turns it into a picture, with helpers that light slopes
 * and colour water by distance. Lines, rings and triangles each hand a signed distance to one
 * routine, which washes the soft-edged shape over what is there, so the order of calls matters.
 * Colours stay floats until the raster is made.
 */
#include "maps/chart.h"

namespace modelling::maps {

// Level ground gets exactly 1 in each channel, slopes turned from the light only the sky's part,
// and slopes facing it more than 1.
Vec3 LightOn(Vec3 normal) {
  const Vec3 sky(0.34f, 0.42f, 0.52f);
  return sky + (1.0f - sky) * std::max(0.0f, glm::dot(normal, TowardsLight)) / TowardsLight.z;
}

// Zero cells are the sources; the others must start large. The first pass carries distances down
// the grid, the second back up. A step of (2, 1) costs 2.236 instead of 1 + 1.414.
void SpreadDistance(Grid<float>& grid) {
  constexpr glm::ivec2 Behind[] = {{-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {-2, -1}, {2, -1}, {-1, -2}, {1, -2}};
  for (const int way : {1, -1}) {
    for (int i = 0, count = grid.width * grid.height; i < count; ++i) {
      const int at = way > 0 ? i : count - 1 - i, x = at % grid.width, y = at / grid.width;
      float& least = grid.cells[at];
      if (least == 0) continue;
      for (const glm::ivec2& step : Behind)
        least = std::min(least, grid(x + way * step.x, y + way * step.y) + glm::length(Vec2(step)));
    }
  }
}

void Blur(Grid<float>& grid, int radius) {
  for (const glm::ivec2& way : {glm::ivec2(1, 0), glm::ivec2(0, 1)}) {
    // Reading from a copy keeps values already blurred out of the sums. With radius 3, two passes
    // read 14 values per cell instead of 49.
    const Grid<float> before = grid;
    grid.ForEach([&](int x, int y, float& value) {
      value = 0;
      for (int i = -radius; i <= radius; ++i) value += before(x + i * way.x, y + i * way.y);
      value /= 2 * radius + 1;
    });
  }
}

Vec3 WaterColor(float fromShore, float spacing) {
  static const Vec3 shoal = Rgb(0x62999a), shelf = Rgb(0x35646f), deep = Rgb(0x203f4e);
  const float steps = fromShore / spacing;
  const Vec3 water = glm::mix(glm::mix(deep, shelf, std::exp(-steps / 9)), shoal, 0.8f * std::exp(-steps / 1.6f));
  float pale = 0;
  // The pale lines weaken seawards: at most 0.11 / 1.2 = 0.092 at the first, 0.11 / 5.2 = 0.021 at
  // the last.
  for (const float line : {0.6f, 1.5f, 2.8f, 4.6f})
    pale += Ease(0.22f, 0.02f, std::abs(steps - line)) * 0.11f / (0.6f + line);
  return glm::mix(water, Linen, pale);
}

Chart::Chart(const MapFrame& frame, int columns)
    : Grid(columns, columns * frame.height / frame.width),
      origin(frame.originX, frame.originY),
      unitsInPixel(float(frame.width / frame.scale / columns)) {}

// The callback gives the distance in pixels from the shape's edge, negative within. A pixel
// centred on the edge gets half the opacity, one half a pixel out none.
void Chart::Cover(Vec2 low, Vec2 high, Vec3 color, float opacity, auto outside) {
  for (int y = std::max(0, int(low.y) - 1); y <= std::min(height - 1, int(high.y) + 1); ++y) {
    for (int x = std::max(0, int(low.x) - 1); x <= std::min(width - 1, int(high.x) + 1); ++x)
      Wash(x, y, color, opacity * Saturate(0.5f - outside(Vec2(x, y) + 0.5f)));
  }
}

void Chart::Line(Vec2 from, Vec2 to, float thickness, Vec3 color, float opacity) {
  const Vec2 way = to - from;
  Cover(glm::min(from, to) - thickness, glm::max(from, to) + thickness, color, opacity, [&](Vec2 at) {
    // The lower limit on the divisor lets a line of no length become a round dot.
    const float along = Saturate(glm::dot(at - from, way) / std::max(glm::dot(way, way), 1e-6f));
    return glm::distance(at, from + way * along) - thickness / 2;
  });
}

void Chart::Ring(Vec2 center, float radius, float thickness, Vec3 color, float opacity) {
  Cover(center - radius - thickness, center + radius + thickness, color, opacity,
        [&](Vec2 at) { return std::abs(glm::distance(at, center) - radius) - thickness / 2; });
}

void Chart::Triangle(Vec2 a, Vec2 b, Vec2 c, Vec3 color, float opacity) {
  const auto side = [](Vec2 from, Vec2 to, Vec2 at) {
    return glm::dot(glm::normalize(Vec2(to.y - from.y, from.x - to.x)), at - from);
  };
  // Puts the inside on the negative side of all three edges. The corners must differ, as an edge
  // of no length has no direction.
  if (side(a, b, c) > 0) std::swap(a, b);
  Cover(glm::min(a, glm::min(b, c)), glm::max(a, glm::max(b, c)), color, opacity,
        [&](Vec2 at) { return std::max({side(a, b, at), side(b, c, at), side(c, a, at)}); });
}

void Chart::CompassRose(Vec2 center, float radius) {
  Ring(center, radius * 0.66f, radius / 60, Linen, 0.45f);
  Ring(center, radius * 0.58f, radius / 110, Linen, 0.3f);
  // The short diagonal points come first, so the long ones cover their roots.
  for (const int eighth : {1, 3, 5, 7, 2, 4, 6, 0}) {
    const Vec2 out(Wave(eighth / 8.0f), -Wave(eighth / 8.0f + 0.25f)), across(-out.y, out.x);
    const float length = radius * (eighth % 2 ? 0.52f : 1), half = length * 0.12f;
    const Vec3 color = eighth == 0 ? Lamp : Linen * 0.8f;
    Triangle(center, center + out * length, center + (out - across) * half, color);
    Triangle(center, center + out * length, center + (out + across) * half, color * 0.35f);
  }
}

Raster Chart::ToRaster(int samples) const {
  // Pixels that don't fill a whole block are dropped: 1001 columns at 2 samples give 500.
  Raster raster{width / samples, height / samples};
  for (int y = 0; y < raster.height; ++y) {
    for (int x = 0; x < raster.width; ++x) {
      Vec3 sum(0);
      for (int i = 0; i < samples * samples; ++i) sum += (*this)(x * samples + i % samples, y * samples + i / samples);
      const Vec3 light = Tamed(sum / float(samples * samples));
      for (int i = 0; i < 3; ++i) raster.rgba.push_back(uint8_t(std::lround(255 * ToShown(Saturate(light[i])))));
      raster.rgba.push_back(255);
    }
  }
  return raster;
}

}  // namespace modelling::maps
