#pragma once

#include "engine/math.h"
#include "settings/base.h"
#include "state/world/world_position.h"

namespace orvessa {

inline constexpr float ServerUnitsInMetre = 100;

// The server's z is the height, and its x runs the other way.
inline Vec3 EnginePosition(WorldPosition position) {
  return Vec3(-float(position.x), float(position.z), float(position.y)) / ServerUnitsInMetre;
}

}  // namespace orvessa
