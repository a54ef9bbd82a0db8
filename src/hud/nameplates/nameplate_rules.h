#pragma once

#include <compare>
#include <span>

#include "engine/math.h"

namespace orvessa {

enum class NameplatePriority { Own, Target, Party, Speaking, Other };

// An actor that may get a nameplate. Sorting puts the most important ones first.
struct NameplateCandidate {
  NameplatePriority priority;
  float distance;  // squared, from the player
  int id;
  auto operator<=>(const NameplateCandidate&) const = default;
};

// A body, as an upright rod with a thinner head.
struct NameplateOccluder {
  int id;
  engine::Vec3 foot;
  float height;
};

// Whether the body of another actor stands between the eye and a name. A body that the eye is inside of does not count.
bool NameplateBehindActor(std::span<const NameplateOccluder> bodies, engine::Vec3 eye, engine::Vec3 anchor,
                          int ownerId);

}  // namespace orvessa
