#pragma once

#include "sample_game/cast.h"
#include "sandbox/world/actor.h"

namespace orvessa::sandbox {

// The same one for the same number. Any few of the first are a mix of beasts, guards, townspeople and players; behind
// the last of the sample game come members of a crowd.
Actor Inhabitant(int number);

// A dressed player on the square. Bodies, looks and outfits come in turn.
Actor CrowdMember(int number);
// A beast, a guard or a pet that lives there.
Actor NpcAt(std::int32_t id, const sample::NpcTemplate& kind, WorldPosition place);

}  // namespace orvessa::sandbox
