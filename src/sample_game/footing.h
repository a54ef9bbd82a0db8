#pragma once

#include "sample_game/places.h"

// Where characters can stand and walk, which is what a server needs to know about the land. Any thread.
namespace orvessa::sample {

inline constexpr int HighestStep = 40, BodyRadius = 9, BodyHeight = 46;

/// Returns the floor below a character at (x, y) and height `z`: the highest floor that he can step onto, else the
/// ground or a solid structure on it. So the bridge counts for a character on it, and the towpath for one below. Water
/// is ignored.
double FloorZ(double x, double y, double z);

/// True when a body with its feet there touches a house, a wall, a trunk or the like, or is outside the four tiles.
bool IsBlocked(double x, double y, double z);

/// Returns how far a character gets on the straight way to the goal, on foot or swimming: to the goal, or just before
/// an obstacle or a rise that is too high. He only drops off an edge, such as that of the quay, when the goal lies
/// below it. The result lies on its floor. A character inside an obstacle may walk out of it.
Point WalkTowards(Point from, Point goal);

}  // namespace orvessa::sample
