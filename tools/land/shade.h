#pragma once

#include <memory>
#include <vector>

#include "modelling/shape.h"
#include "world/picture/evening_sun.h"

namespace modelling::land {

using orvessa::TowardsSun;

/// The highest thing on each ray of one direction.
class Skyline {
 public:
  Skyline(Vec3 direction, float texel);
  void Add(Vec3 a, Vec3 b, Vec3 c);
  /// The height above the point at which the ray leaves the last thing; below 0 when it meets none.
  float Over(Vec3 point) const;

 private:
  static constexpr int BlockSide = 32;
  static constexpr float Reach = 480;  // metres around the tile's corner

  Vec2 TexelOf(Vec3 point) const { return (Vec2(point.x, point.z) - lean * point.y + Reach) / texel; }

  const Vec2 lean;
  const float texel;
  const int blocksInRow;
  std::vector<std::unique_ptr<std::array<float, BlockSide * BlockSide>>> blocks;  // only where something is
};

/// The sunlight and skylight that the things of a tile block. Shadows are off in every preset, so they are baked.
class Shade {
 public:
  struct Amounts {
    float sun, sky;  // from 0 to 1, which means all light is blocked
  };

  void Add(const Shape& shape, const Pose& place);
  Amounts OnGround(Vec3 point, float blur) const;
  /// Turns the normals of the facets that lie in shadow away from the sun.
  void Bake(Shape& shape, const Pose& place) const;

 private:
  Skyline sun{TowardsSun, 0.035f}, sky{{0, 1, 0}, 0.06f};
};

}  // namespace modelling::land
