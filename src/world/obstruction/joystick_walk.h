#pragma once

#include <functional>
#include <optional>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// The point on the ground for a position; nothing where none is known.
using GroundFunction = std::function<std::optional<Vec3>(Vec3)>;

// Behaviour of a walk at a wall.
enum class AtWall {
  Slide,  // for the stick: slides along the wall, at most four times, and climbs a low step
  Turn,   // for a tap: when stopped at once, tries up to 60 degrees to both sides
};

// Returns where a straight walk over the ground towards the target ends: at the target, before a wall, or at a drop.
// Returns the origin when there is no ground below it.
Vec3 JoystickTarget(Vec3 origin, Vec3 target, const GroundFunction& ground, AtWall atWall);

// The horizontal length.
inline float Flat(Vec3 v) { return std::hypot(v.x, v.z); }

}  // namespace orvessa
