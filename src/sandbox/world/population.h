#pragma once

#include "sample_game/cast.h"
#include "sample_game/places.h"
#include "sandbox/world/actor.h"

namespace orvessa::sandbox {

// The same one for the same number. Any few of the first are a mix of beasts, guards, townspeople and players; behind
// the last of the sample game come members of a crowd.
Actor Inhabitant(int number);

Actor Npc(std::int32_t id, const sample::NpcTemplate& kind, sample::Spot spot);

// A dressed player on the square. Bodies, looks and outfits come in turn, and his name is in the player's language.
Actor CrowdMember(int number);

}  // namespace orvessa::sandbox
