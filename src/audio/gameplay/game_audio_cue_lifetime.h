#pragma once

#include <cstdint>

namespace orvessa {

// Whether something that was queued for an actor, a sound or a flash, still belongs to it when its time comes.
struct GameAudioCueLifetime {
  // The server's word of a death may come this much before the blow that caused it is seen to land.
  static constexpr double LethalImpactWindowSeconds = 0.5;

  // `lifetime` counts the actor's deaths. Both times are real seconds.
  static constexpr bool Current(bool dead, std::int64_t lifetime, std::int64_t queuedLifetime, bool afterDeath,
                                bool lethalImpact, double deathStarted, double due) {
    const bool sameLife = lifetime == queuedLifetime;
    if (!dead) return sameLife;
    const bool killingBlow = lethalImpact && deathStarted >= due - LethalImpactWindowSeconds;
    return (sameLife && afterDeath) || (killingBlow && (sameLife || lifetime == queuedLifetime + 1));
  }
};

}  // namespace orvessa
