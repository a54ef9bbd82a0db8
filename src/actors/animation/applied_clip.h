#pragma once

#include <cstdint>
#include <string>

namespace orvessa {

// Everything that the choice of an actor's clip depended on. While it is unchanged, the choice is not repeated.
struct AppliedClip {
  struct Circumstances {
    bool paired = false, shield = false;
    int castPhase = -1, bankVersion = 0, weaponGeneration = 0;
    std::int64_t actionRevision = -1, animationRevision = 0;

    bool operator==(const Circumstances&) const = default;
  };

  std::string requested, npcFamily;
  Circumstances circumstances;
};

}  // namespace orvessa
