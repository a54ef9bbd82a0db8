#pragma once

#include <optional>

#include "state/world/world_position.h"

// Movement on the land.
namespace orvessa::sandbox {

// Returns the place on the floor or, in deep water, at the given height between the bed and the surface.
WorldPosition Footing(WorldPosition place, int swimZ);
// Returns the place on the highest floor there.
WorldPosition FootingAt(int x, int y);
bool IsSwimming(WorldPosition place);

// Returns the end of the straight way: the goal, or a place just before an obstacle.
WorldPosition EndOfWay(WorldPosition from, WorldPosition goal);
// Returns a place beside a small obstacle on that way, such as a lamp post or barrel, from which the way goes on.
// Returns nothing when the way is free, or the obstacle is wider.
std::optional<WorldPosition> PlaceToPass(WorldPosition from, WorldPosition goal);
// Returns the end of the way around all such obstacles.
WorldPosition EndOfWalk(WorldPosition from, WorldPosition goal);
// Returns how far that way can be sent as one line, which stays near the ground and either in or out of the water.
WorldPosition EndOfLeg(WorldPosition from, WorldPosition end);

}  // namespace orvessa::sandbox
