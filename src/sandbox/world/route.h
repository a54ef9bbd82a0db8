#pragma once

#include <optional>

#include "state/world/world_position.h"

// How the land lets somebody move.
namespace orvessa::sandbox {

// On the floor; in deep water at the given height, between the bed and the surface.
WorldPosition Footing(WorldPosition place, int swimZ);
// On the highest floor there.
WorldPosition FootingAt(int x, int y);
bool IsSwimming(WorldPosition place);

// The end of the straight way: the goal, or just before what stands in the way.
WorldPosition EndOfWay(WorldPosition from, WorldPosition goal);
// A place beside the lamp post or barrel that stands in that way, from which it goes on. None where the way is free,
// and where something wider stands in it.
std::optional<WorldPosition> PlaceToPass(WorldPosition from, WorldPosition goal);
// The end of the way that passes all such places.
WorldPosition EndOfWalk(WorldPosition from, WorldPosition goal);
// How far that way can be sent as one line, which stays near the ground and in one element.
WorldPosition EndOfLeg(WorldPosition from, WorldPosition end);

}  // namespace orvessa::sandbox
