#pragma once

#include "effects/skills/shot_effects.h"

namespace orvessa {

// Creates layers for the events of a fight: a skill while it is cast, when it is released and where it hits, the states
// of an actor, and shots.
class SourceSkillEffects {
 public:
  static constexpr std::size_t MaximumPendingStages = 32;
  static constexpr double StageRetrySeconds = 0.5, MaximumImpactHold = 1.6;
  static constexpr float MinimumFittedFlight = 0.12f, MinimumFlight = 0.05f, MaximumFlight = 3;

  SourceSkillEffects(EffectAssets& assets, bool enabled)
      : layers(assets, enabled), shots(assets, layers), assets(assets) {}

  // Steps of a frame: Begin, the cues, the casts and states that should stay visible, End.
  void Begin(const EffectFrame& frame);
  // Returns true when any part of it is shown, or will be.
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
    bool budget = false;  // waits for room in the budget; otherwise for its component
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
  EffectData::Binding state;  // reused, because a state without room is requested in every frame
  bool shotsPrefetched = false, levelUpWarmed = false;
};

}  // namespace orvessa
