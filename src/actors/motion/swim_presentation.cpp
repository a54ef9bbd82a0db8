/*
 * Chooses the height of a swimmer and smooths an avatar's height between frames. The horizontal
 * position passes through unsmoothed.
 */
#include "actors/motion/swim_presentation.h"

#include <algorithm>
#include <cmath>

#include "state/world/world_entity.h"

namespace orvessa {
namespace {

constexpr float JumpMetres = 2;  // a larger horizontal step in one frame is a jump, which is not smoothed

}  // namespace

PlayerControl::SwimmerPlace SwimPresentation::Swimmer(Vec3 logical, std::optional<float> surface,
                                                      std::optional<float> floor) {
  const float depth = std::min(surface.value_or(logical.y), logical.y) - SwimDepth;
  // With surface and logical height at 0, depth is -0.27: a floor at -1 leaves the player
  // swimming, one at -0.5 makes it stand there.
  if (!floor || *floor <= depth - BedSnap) return {{logical.x, depth, logical.z}};
  const float highest = std::max(surface.value_or(logical.y), logical.y);
  return {{logical.x, std::min(*floor, highest), logical.z}, true};
}

Vec3 SwimPresentation::Glide(int medium, Vec3 wanted, float deltaTime) {
  const std::optional<int> before = std::exchange(lastMedium, medium);
  if (!before) return at = wanted;
  // The last drawn height is kept in at, so a new blend starts from there without a step.
  if (medium != before) blend = 0;
  if (glm::length(Vec2(wanted.x - at.x, wanted.z - at.z)) > JumpMetres) {
    blend = 1;
  } else if (blend < 1) {
    blend = std::min(1.f, blend + deltaTime / BlendSeconds);
    wanted.y = glm::mix(at.y, wanted.y, glm::smoothstep(0.f, 1.f, blend));
  } else if (medium == WorldEntity::WaterMedium) {
    const float rise = (1 - std::exp(-SwimHeightRate * deltaTime)) * (wanted.y - at.y);
    // 1 m away, a 0.02 s frame would move 0.095 m, but this limit allows 0.018 m.
    const float most = SwimVerticalSpeed * deltaTime;
    wanted.y = at.y + std::clamp(rise, -most, most);
  }
  return at = wanted;
}

}  // namespace orvessa
