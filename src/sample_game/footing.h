#pragma once

#include "sample_game/places.h"

// Where one can stand and walk: what a server must know of the land. Any thread.
namespace orvessa::sample {

inline constexpr int HighestStep = 40, BodyRadius = 9, BodyHeight = 46;

/// What somebody at the height `z` stands on at (x, y): the highest floor that he can step onto, else the ground or
/// what is built solidly on it. So the bridge for who is on it, and the towpath for who is below. Water does not count.
double FloorZ(double x, double y, double z);

/// A body with its feet there touches a house, a wall, a trunk or the like, or is outside the four tiles.
bool IsBlocked(double x, double y, double z);

/// How far one gets on the straight way to the goal, on foot or swimming: there, or to just before what blocks or is
/// too high to climb. Off an edge, like that of the quay, drops only who is bound for what lies below. The result lies
/// on its floor. Who stands inside something may walk out of it.
Point WalkTowards(Point from, Point goal);

}  // namespace orvessa::sample
