#pragma once

#include "effects/skills/effect_layers.h"

namespace orvessa {

// Effects of shots: the flash on the weapon that is charged, and the one on the target that is hit. If it cannot be
// shown at once, it is retried for a moment.
class ShotEffects {
 public:
  static constexpr std::size_t MaximumPendingShots = 8;
  static constexpr float ShotSeconds = 1.5f, ShotRetrySeconds = 0.35f;

  ShotEffects(EffectAssets& assets, EffectLayers& layers) : assets(assets), layers(layers) {}

  // Nothing for the shot of an NPC.
  static std::optional<int> GradeOfSkill(int skill);

  // Both return true when the effect is shown or will be retried.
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
