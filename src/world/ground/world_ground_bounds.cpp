/*
 * Turns a local box and a placement into a world box that is slightly too large, then answers
 * cheap overlap tests against it. Whenever the box can't be computed reliably it stays unusable,
 * and the tests then answer true, so a caller goes on to the exact search instead of missing
 * ground.
 */
#include "world/ground/world_ground_bounds.h"

#include <cmath>
#include <limits>

namespace orvessa {

WorldGroundBounds WorldGroundBounds::Build(const Bounds& local, const Mat4& place) {
  constexpr double RelativeMargin = 0.000004, Margin = 0.004;
  const float determinant = glm::determinant(place);
  const bool affine = glm::transpose(place)[3] == Vec4(0, 0, 0, 1);
  if (!affine || determinant == 0 || !std::isfinite(determinant) || glm::any(glm::lessThan(local.extents, Vec3(0))))
    return {};

  WorldGroundBounds world{.usable = true};
  for (int axis = 0; axis < 3; ++axis) {
    double center = place[3][axis], extent = 0, magnitude = std::abs(center) + 1;
    for (int from = 0; from < 3; ++from) {
      const double factor = place[from][axis];
      center += factor * local.center[from];
      extent += std::abs(factor) * local.extents[from];
      magnitude += std::abs(factor * local.center[from]);
    }
    // The margin grows with the size of the terms that were added, to cover rounding to float.
    // Unrotated, with centre 100 and extent 10, magnitude is 101 and the extent becomes 10 + 111 *
    // 0.000004 + 0.004 = 10.004444.
    extent += (extent + magnitude) * RelativeMargin + Margin;
    // Written as a negated comparison so that NaN fails it too, not only values beyond float.
    if (!(std::abs(center) + extent <= std::numeric_limits<float>::max())) return {};
    world.min[axis] = float(center - extent);
    world.max[axis] = float(center + extent);
  }
  return world;
}

bool WorldGroundBounds::MayContainNear(Vec3 position, float radius) const {
  if (!usable || !IsFinite(position)) return true;
  return MayLieUnder(position, radius) && min.y <= position.y + GroundAbove && max.y >= position.y - GroundBelow;
}

bool WorldGroundBounds::MayLieUnder(Vec3 position, float radius) const {
  return !usable || (min.x <= position.x + radius && max.x >= position.x - radius && min.z <= position.z + radius &&
                     max.z >= position.z - radius);
}

}  // namespace orvessa
