/*
 * Declares the builders for packets about movement: actors that walk, follow, stop, turn, fly or
 * teleport, then vehicles, then passengers on a vehicle's deck. Each function takes its values
 * directly and hands back bytes, so a caller needs no shared writer. Ids, headings and speeds are
 * all 32-bit integers that the compiler cannot tell apart, so the argument order needs care.
 */
#pragma once

#include <vector>

#include "state/world/world_position.h"

namespace orvessa::packets {

// The destination comes before the origin, as in FlyToLocation and MoveOnDeck; both have the same
// type, so swapped arguments still compile.
Bytes MoveToLocation(std::int32_t id, WorldPosition destination, WorldPosition origin);
// The actor follows another one until it is `distance` away.
Bytes MoveToTarget(std::int32_t id, std::int32_t targetId, std::int32_t distance, WorldPosition origin,
                   WorldPosition target);
Bytes StopMove(std::int32_t id, WorldPosition position, std::int32_t heading);
Bytes ValidateLocation(std::int32_t id, WorldPosition position, std::int32_t heading);
Bytes Teleport(std::int32_t id, WorldPosition position, std::int32_t heading);
Bytes FlyToLocation(std::int32_t id, WorldPosition destination, WorldPosition origin, std::int32_t type);
// StopRotation takes no side, so its speed stands where this function has side.
Bytes StartRotation(std::int32_t id, std::int32_t heading, std::int32_t side, std::int32_t speed);
Bytes StopRotation(std::int32_t id, std::int32_t heading, std::int32_t speed);
Bytes RotationEnd(std::int32_t id, std::int32_t heading);
Bytes Route(WorldPosition goal, const std::vector<WorldPosition>& points);

Bytes VehicleInfo(std::int32_t id, WorldPosition position, std::int32_t heading);
Bytes VehiclePosition(std::int32_t id, WorldPosition position, std::int32_t heading);
Bytes VehicleDeparture(std::int32_t id, std::int32_t speed, std::int32_t rotationSpeed, WorldPosition destination);
Bytes VehicleRunState(std::int32_t id, std::int32_t state);  // `state` 0: stopped

// All points are in deck coordinates, except the one where a passenger gets off.
Bytes GetOnVehicle(std::int32_t id, std::int32_t vehicleId, WorldPosition point);
Bytes GetOffVehicle(std::int32_t id, std::int32_t vehicleId, WorldPosition point);
Bytes MoveOnDeck(std::int32_t id, std::int32_t vehicleId, WorldPosition destination, WorldPosition origin);
Bytes StopOnDeck(std::int32_t id, std::int32_t vehicleId, WorldPosition point, std::int32_t heading);
Bytes PositionOnDeck(std::int32_t id, std::int32_t vehicleId, WorldPosition point, std::int32_t heading);

}  // namespace orvessa::packets
