#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "modelling/shape.h"

namespace modelling {

/// A level oval of a turned body.
struct Ring {
  float y, width;    // width: from the middle to the side
  float depth = -1;  // from the middle to the front; as the width where it is left out
  float forward = 0, aside = 0;

  /// Angle 0 is the front; it grows towards +x.
  Vec3 PointAt(float angle) const {
    return {aside + std::sin(angle) * width, y, forward + std::cos(angle) * (depth < 0 ? width : depth)};
  }
};

/// Cuts bodies of few flat facets. The public fields hold for what is cut next.
class Carver {
 public:
  explicit Carver(uint32_t seed = 1) : dice(seed) {}

  Shape shape;
  Pose place;
  Vec3 color{0.5f};
  Surface surface = Surface::Matt;
  /// The largest random change in a facet's brightness.
  float variation = 0.035f;
  /// These get a point before `place` is applied. Without them the point follows bone 0 and has no texture coordinates.
  std::function<Binding(Vec3)> bind;
  std::function<Vec2(Vec3)> map;

  void Paint(uint32_t shown, float brightness = 1) { color = Rgb(shown) * brightness; }
  void BindTo(int bone);

  void Triangle(Vec3 a, Vec3 b, Vec3 c);
  void Quad(Vec3 a, Vec3 b, Vec3 c, Vec3 d);
  void Box(Vec3 center, Vec3 half);
  /// A square bar. Width and height count from its middle line.
  void Beam(Vec3 from, Vec3 to, float width, float height);
  void Rod(Vec3 from, Vec3 to, float fromRadius, float toRadius, int sides = 7);
  /// The surface faces outwards if the rings are in rising order.
  void Lathe(Vec3 center, const std::vector<Ring>& rings, int sides, float turn = 0);
  void Ball(Vec3 center, Vec3 radii, int rows = 5, int sides = 8, float roughness = 0);
  /// A grid of quads between `point(0, 0)` and `point(columns, rows)`, facing cross(along a row, along a column).
  /// With a lining it has a back of that colour.
  void Sheet(int columns, int rows, const std::function<Vec3(int, int)>& point, std::optional<Vec3> lining = {});

 private:
  Vec3 NextColor() { return color * (1 + dice(-variation, variation)); }
  void Add(const std::array<Vec3, 3>& points, Vec3 normal, Vec3 tone);
  void AddQuad(Vec3 a, Vec3 b, Vec3 c, Vec3 d, Vec3 tone);
  /// A closed body between two outlines, which are given across the line from `from` to `to`.
  void Prism(Vec3 from, Vec3 to, const std::vector<Vec2>& outline, float fromSize, float toSize);

  Dice dice;
};

}  // namespace modelling
