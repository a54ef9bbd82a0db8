#pragma once

#include "effects/skills/shot_effects.h"

namespace orvessa {

// Turns what happens in a fight into layers: a skill while it charges, when it is released and where it lands, the
// states of an actor, and shots.
class SourceSkillEffects {
 public:
  static constexpr std::size_t MaximumPendingStages = 32;
  static constexpr double StageRetrySeconds = 0.5, MaximumImpactHold = 1.6;
  static constexpr float MinimumFittedFlight = 0.12f, MinimumFlight = 0.05f, MaximumFlight = 3;

  SourceSkillEffects(EffectAssets& assets, bool enabled)
      : layers(assets, enabled), shots(assets, layers), assets(assets) {}

  // A frame: Begin, the cues, then in every frame the casts and states that are to stay, End.
  void Begin(const EffectFrame& frame);
  // True when something of it is shown, or will be.
  bool Launch(const CombatCue& cue);
  bool Cast(const std::shared_ptr<WorldEntity>& actor);
  bool Abnormals(const std::shared_ptr<WorldEntity>& actor);
  void End() { layers.End(); }

  EffectLayers layers;
  ShotEffects shots;

 private:
  // A stage of a skill that was released.
  struct Stage {
    CombatCue cue;
    int code;
    const EffectData::Binding* binding;
    double start;
    float flight;
    bool budget = false;  // what it waits for: room, or else its component
  };
  struct CastWarm {
    std::int64_t revision = 0;
    bool done = false;
  };

  float FittedFlight(const EffectData::Visual& visual, const EffectFrame::Actors& actors, double seconds);
  bool LaunchStage(const Stage& stage, const EffectFrame::Actors& actors);
  bool AwaitComponent(const Stage& stage);
  void RetryStages();
  void Report(const Stage& stage, std::string_view reason, EffectFrame::Priority priority = EffectFrame::Own);

  EffectAssets& assets;
  std::vector<Stage> pendingStages, retried;
  std::unordered_map<int, CastWarm> castWarm;
  EffectData::Binding state;  // used again, because a state without room is asked for in every frame
  bool shotsPrefetched = false, levelUpWarmed = false;
};

}  // namespace orvessa
