#pragma once

#include "sandbox/world/world.h"

namespace orvessa::sandbox {

// Whoever sits gets up for what he is told to do next. False: he keeps an open store or watches a fight,
// and stays where he is.
bool StandUp(World& world, Actor& actor);
// Nobody is taken elsewhere in the middle of a fight. False: he fights, and hears that he has to finish it first.
bool IsAtPeace(const Actor& player);

}  // namespace orvessa::sandbox
