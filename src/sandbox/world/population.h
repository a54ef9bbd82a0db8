#pragma once

#include "sample_game/cast.h"
#include "sample_game/places.h"
#include "sandbox/world/actor.h"

namespace orvessa::sandbox {

// Returns an inhabitant, always the same for the same number. Any few of the first are a mix of beasts, guards,
// townspeople and players. After the last one of the sample game follow members of a crowd.
Actor Inhabitant(int number);

Actor Npc(std::int32_t id, const sample::NpcTemplate& kind, sample::Spot spot);

// Returns a dressed player on the square. Bodies, looks and outfits alternate; the name is in the player's language.
Actor CrowdMember(int number);

}  // namespace orvessa::sandbox
