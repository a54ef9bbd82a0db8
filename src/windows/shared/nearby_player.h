#pragma once

#include "measure/base.h"

namespace orvessa {

class WorldState;
struct WorldEntity;

// Returns whether the actor is another player who is not far away. A server may also name players who are.
bool IsNearbyPlayer(const WorldState& world, const WorldEntity& actor);

}  // namespace orvessa
