#pragma once

#include "state/world/actor_table.h"

namespace orvessa {

// The social action that stands for a new level.
inline constexpr std::int32_t LevelUpAction = 2122;

// Applies the small events about one actor: gestures, postures, titles, mounts and the like. An event for an unknown
// actor is checked and ignored; only the inventory weight adds its actor.
bool ApplyActorEvent(ByteSpan packet, ActorTable& actors, double now);

}  // namespace orvessa
