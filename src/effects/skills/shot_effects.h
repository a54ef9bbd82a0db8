#pragma once

#include "effects/skills/effect_layers.h"

namespace orvessa {

// Shots: the flash on the weapon that is charged, and the one on whom it hits. One that cannot be shown at once waits
// for a moment.
class ShotEffects {
 public:
  static constexpr std::size_t MaximumPendingShots = 8;
  static constexpr float ShotSeconds = 1.5f, ShotRetrySeconds = 0.35f;

  ShotEffects(EffectAssets& assets, EffectLayers& layers) : assets(assets), layers(layers) {}

  // Nothing for the shot of an NPC.
  static std::optional<int> GradeOfSkill(int skill);

  // True: it is shown, or waits.
  bool ShotHit(const CombatCue& cue);
  bool ShotCharge(const CombatCue& cue);
  void Prefetch(const EffectData::Library& library);
  void Retry();

 private:
  enum class Attempt { Dropped, NotYet, Shown };

  bool Queue(const CombatCue& cue);
  Attempt Try(const CombatCue& cue);
  Attempt TryHit(const CombatCue& cue, const EffectFrame::Actors& actors);
  Attempt TryCharge(const CombatCue& cue, const std::shared_ptr<WorldEntity>& source);
  Attempt Charge(const CombatCue& cue, const std::shared_ptr<WorldEntity>& source, int code, int attach,
                 const std::string& component);

  EffectAssets& assets;
  EffectLayers& layers;
  std::vector<CombatCue> pendingShots;
};

// A cue that is older shows nothing.
inline constexpr double ReleaseWindowSeconds = 0.8;

}  // namespace orvessa
