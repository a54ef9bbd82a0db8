#pragma once

#include <map>

#include "sample_game/skills.h"
#include "sandbox/world/feature.h"
#include "state/combat/player_effects.h"
#include "state/inventory/inventory_records.h"

namespace orvessa::sandbox {

// Casting, and effects with a duration. All players know nearly the same skills, whose levels grow with their own.
class Skills final : public Feature {
 public:
  explicit Skills(World& world);

  static std::vector<KnownSkill> KnownTo(const Actor& player);
  // Returns the sub-level to which the player has enchanted the skill; 0 for none.
  static int StepOf(const Actor& player, const sample::Skill& skill);
  // Casts at the player's target, or at the place. A skill that cannot be cast is refused, with the reason.
  void Cast(Actor& player, int skillId, std::optional<WorldPosition> place = {});
  bool CanCast(const Actor& player, const sample::Skill& skill);
  // Casts any skill of the game at once, without its cost. Throws ArgumentError for a skill that is not cast.
  void Perform(Actor& player, int skillId);
  // Shows a skill that takes no time on the actor himself.
  void Flash(const Actor& actor, int skillId, int level = 1) const;
  // An effect with 0 seconds stays until it is removed.
  void AddEffect(Actor& actor, int skillId, int level, int seconds);
  void RemoveEffect(Actor& actor, int skillId);
  bool HasEffect(const Actor& actor, int skillId) const;
  EffectList EffectsOn(std::int32_t actorId);

  void Entered(Actor& player) override;
  void Tick() override;
  void Died(Actor& victim, Actor* killer) override;

 private:
  struct Effect {
    int level;
    std::optional<double> until;
  };
  struct Casting {
    const sample::Skill& skill;
    int level;
    std::int32_t targetId;
    std::optional<WorldPosition> place;
    int strength = 1;
  };

  std::optional<int> Refusal(const Actor& player, const sample::Skill& skill, const Actor* target);
  void Begin(Actor& player, Casting casting);
  void Toggle(Actor& player, int skillId, int level);
  void Launch(Actor& player, const Casting& casting, double flight);
  void Land(Actor& player, const Casting& casting, const std::vector<std::int32_t>& victims);
  std::vector<std::int32_t> Victims(const Actor& player, const Casting& casting);
  void ShowEffects(Actor& actor);

  // Both by actor, then by skill.
  std::map<std::int32_t, std::map<int, Effect>> effects;
  std::map<std::pair<std::int32_t, int>, double> readyAt;
  double nextRecovery = 0;
};

}  // namespace orvessa::sandbox
