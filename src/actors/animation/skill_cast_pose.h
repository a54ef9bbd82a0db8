#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "actors/animation/clip_names.h"

namespace engine {
class ClipPlayer;
}

namespace orvessa {

struct ActorCombatPresentation;
class SkillAnimationCatalog;

// Clips of one cast, matched to the server's timing: a loop continues until its release can land the shot in time, and
// plain clips are sped up or slowed down to end with the hit.
class SkillCastPose {
 public:
  static constexpr int MaximumPhases = 3;

  struct Phase {
    std::string clip;
    double start = 0;  // seconds after the start of the cast
    float rate = 1;
    bool loops = false;
  };
  struct Caster {
    int id, body, family;  // `body` and `family` are the catalog's numbers
    const engine::ClipPlayer& player;
    ClipNames names;
    std::string_view castFallback, strikeFallback;  // clips to use when the body lacks the skill's own
  };

  // Chooses the clips, and sets in `visual` when the shot leaves and how long the pose is held.
  void Resolve(const SkillAnimationCatalog& catalog, ActorCombatPresentation& visual, const Caster& caster);
  bool Current(const ActorCombatPresentation& visual) const;

  int Count() const { return count; }
  int PhaseAt(double now) const;  // -1 when there are none
  const Phase& operator[](int phase) const { return phases.at(phase); }
  // Seconds into the phase's clip.
  float Time(int phase, double now, float length) const;

  // Version of the bank at which clips were still loading; -1 when none were.
  int awaitedBankVersion = -1;

 private:
  void Add(std::string_view clip, double start, float rate, bool loops);

  std::int64_t revision = -1;
  std::int32_t skillId = 0;
  double started = 0;
  std::array<Phase, MaximumPhases> phases;
  int count = 0;
};

}  // namespace orvessa
