#pragma once

#include <cstdint>

#include "state/world/world_entity.h"

namespace orvessa {

// Counts the actor's deaths.
inline std::int64_t LifetimeOf(const WorldEntity& actor) {
  return actor.combatVisuals ? actor.combatVisuals->lifetimeRevision : 0;
}

// Whether something that was queued for an actor, a sound or a flash, still belongs to it when its time comes.
struct GameAudioCueLifetime {
  // The server's word of a death may come this much before the blow that caused it is seen to land.
  static constexpr double LethalImpactWindowSeconds = 0.5;

  // Both times are real seconds.
  static constexpr bool Current(bool dead, std::int64_t lifetime, std::int64_t queuedLifetime, bool afterDeath,
                                bool lethalImpact, double deathStarted, double due) {
    const bool sameLife = lifetime == queuedLifetime;
    if (!dead) return sameLife;
    const bool killingBlow = lethalImpact && deathStarted >= due - LethalImpactWindowSeconds;
    return (sameLife && afterDeath) || (killingBlow && (sameLife || lifetime == queuedLifetime + 1));
  }

  static bool Current(const WorldEntity& actor, std::int64_t queuedLifetime, bool afterDeath, bool lethalImpact,
                      double due) {
    return Current(actor.dead, LifetimeOf(actor), queuedLifetime, afterDeath, lethalImpact,
                   actor.combatVisuals ? actor.combatVisuals->deathStarted : 0, due);
  }
};

}  // namespace orvessa
