#pragma once

#include <functional>
#include <optional>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// The point on the ground for a position; nothing where none is known.
using GroundFunction = std::function<std::optional<Vec3>(Vec3)>;

// What a walk does at a wall.
enum class AtWall {
  Slide,  // the stick: along it, four times at most, and up a low step
  Turn,   // a tap: when it is stopped at once, it tries up to 60 degrees to both sides
};

// Where a straight walk over the ground towards the target ends: there, before a wall, or at a drop. The origin itself
// when it has no ground.
Vec3 JoystickTarget(Vec3 origin, Vec3 target, const GroundFunction& ground, AtWall atWall);

// The horizontal length.
inline float Flat(Vec3 v) { return std::hypot(v.x, v.z); }

}  // namespace orvessa
