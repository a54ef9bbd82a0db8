#pragma once

#include "sandbox/world/world.h"

namespace orvessa::sandbox {

// Makes a sitting actor get up for his next action. Returns false when he stays where he is, because he watches a fight
// or keeps an open store, which he is told to close first.
bool StandUp(World& world, Actor& actor);
// Returns false during a fight, and tells the player to finish it before he can be taken elsewhere.
bool IsAtPeace(const Actor& player);

}  // namespace orvessa::sandbox
