#pragma once

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// How far above and below a position its ground is searched, in metres.
inline constexpr float GroundAbove = 0.6f, GroundBelow = 2.5f;

// A box that surely holds the ground of a chunk. One that is not usable rules nothing out.
struct WorldGroundBounds {
  static WorldGroundBounds Build(const Bounds& local, const Mat4& place);

  bool MayContain(Vec3 position) const { return MayContainNear(position, 0); }
  bool MayContainNear(Vec3 position, float radius) const;
  // True when the box may contain ground at the position's x and z, at any height.
  bool MayLieUnder(Vec3 position, float radius = 0) const;

  bool usable = false;
  Vec3 min{0}, max{0};
};

}  // namespace orvessa
