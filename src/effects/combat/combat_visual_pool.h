#pragma once

#include "effects/combat/bow_arrows.h"
#include "effects/combat/weapon_enchant_effects.h"
#include "effects/skills/source_skill_effects.h"

namespace orvessa {

class CombatPresentation;
class WorldActorWindow;

// Controls the visuals of combat: passes the cues to arrows and skill effects, and chooses the actors whose casts,
// states and weapons are shown.
class CombatVisualPool {
 public:
  static constexpr std::size_t MaximumCandidates = 256;
  static constexpr double StaleCueSeconds = 1.2;

  CombatVisualPool(EffectAssets& assets, int rendererBudget, bool sourceAssets);
  ~CombatVisualPool();

  // Called once a frame. Without a selection all actors of the world are considered.
  void StepSelected(const EffectFrame& frame, CombatPresentation& presentation, const WorldActorWindow* selection);
  void Step(const EffectFrame& frame, CombatPresentation& presentation) { StepSelected(frame, presentation, nullptr); }

  const BowArrows& Arrows() const { return arrows; }
  SourceSkillEffects& SourceEffects() { return sourceEffects; }
  // Returns null until the library is loaded.
  const WeaponEnchantEffects* Weapons() const { return weapons ? &*weapons : nullptr; }

 private:
  struct Candidate {
    EffectFrame::Priority priority;
    float distance;
    int id;
    auto operator<=>(const Candidate&) const = default;
  };

  void DrainCues(const EffectFrame& frame, CombatPresentation& presentation);
  void ChooseCandidates(const EffectFrame& frame, const WorldActorWindow* selection, Vec3 player);
  void CandidateFor(int id, const EffectFrame& frame, Vec3 player);
  void Enchants(const EffectFrame& frame);
  void Persistent(const EffectFrame& frame);
  void RecordPerformance(int active, int allocated) const;

  EffectAssets& assets;
  BowArrows arrows;
  SourceSkillEffects sourceEffects;
  std::optional<WeaponEnchantEffects> weapons;
  ViewportTest viewport;
  std::vector<Candidate> candidates;
};

}  // namespace orvessa
