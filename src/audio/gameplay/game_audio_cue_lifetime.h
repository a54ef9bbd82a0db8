#pragma once

#include <cstdint>

#include "state/world/world_entity.h"

namespace orvessa {

// Counts the actor's deaths.
inline std::int64_t LifetimeOf(const WorldEntity& actor) {
  return actor.combatVisuals ? actor.combatVisuals->lifetimeRevision : 0;
}

// Decides whether a sound or flash that was queued for an actor is still valid when it is due.
struct GameAudioCueLifetime {
  // A death may be reported this long before the blow that caused it is seen to land.
  static constexpr double LethalImpactWindowSeconds = 0.5;

  // `deathStarted` and `due` are in real seconds.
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
