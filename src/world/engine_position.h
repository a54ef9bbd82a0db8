#pragma once

#include <cstdint>

#include "engine/math.h"
#include "settings/base.h"
#include "state/world/world_position.h"

// Conversions between the server's units and headings and the engine's metres and rotations.
namespace orvessa {

inline constexpr float ServerUnitsInMetre = 100, MetresInServerUnit = 0.01f;

// The server's z is the height, and its x runs the other way.
inline Vec3 EnginePosition(WorldPosition position) {
  return Vec3(-float(position.x), float(position.z), float(position.y)) * MetresInServerUnit;
}

// Rounds halves to even. Values out of range become the nearest valid one, and NaN becomes 0.
WorldPosition ToServer(Vec3 position);

// Only the low 16 bits of a heading count. 0 faces the server's +x, 16384 its +y.
float ServerYaw(std::int32_t heading);  // degrees
Quat ServerRotation(std::int32_t heading);

}  // namespace orvessa
