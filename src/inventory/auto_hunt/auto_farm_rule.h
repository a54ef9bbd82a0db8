#pragma once

#include <cstdint>
#include <optional>

namespace orvessa {

struct PercentRange {
  std::int32_t min = 0, max = 100;
  bool operator==(const PercentRange&) const = default;
};

// When auto-hunt may use one skill, as the server holds it.
struct AutoFarmServerRule {
  static constexpr int LongestInterval = 3600, FirstPriority = 1, LastPriority = 5;
  enum Combat : std::int32_t { Always, InCombat, OutOfCombat };

  bool enabled = false;
  std::int32_t priority = 3;
  PercentRange target, hp, mp;  // the target's HP, and the own
  std::int32_t interval = 0;    // least seconds between two uses
  std::int32_t combat = Always;
  std::int32_t targetMp = 100;  // of a party member, at most
  bool missingEffect = false, party = false;

  // Whether it is enabled does not count.
  bool SameConditions(const AutoFarmServerRule& other) const;
  // As the server makes it for a skill that nobody has edited.
  bool Untouched() const;
  // It has no condition at all.
  bool IsPlain() const;
  bool operator==(const AutoFarmServerRule&) const = default;
};
void Fields(auto& json, AutoFarmServerRule& rule) {
  json("Enabled", rule.enabled);
  json("Priority", rule.priority);
  json("TargetMin", rule.target.min);
  json("TargetMax", rule.target.max);
  json("HpMin", rule.hp.min);
  json("HpMax", rule.hp.max);
  json("MpMin", rule.mp.min);
  json("MpMax", rule.mp.max);
  json("Interval", rule.interval);
  json("Combat", rule.combat);
  json("TargetMp", rule.targetMp);
  json("MissingEffect", rule.missingEffect);
  json("Party", rule.party);
}

// One condition on a gauge, as the player edits it.
struct AutoFarmCondition {
  enum Mode : std::int32_t { Any, Below, Above, Between };

  std::int32_t mode = Any;
  std::int32_t a = 50, b = 80;  // the second counts only for Between
  bool units = false;           // points, not percent

  static AutoFarmCondition FromRange(PercentRange range);
  // `maximum` is that of the gauge, for points; 0 when it is not known.
  PercentRange ToRange(double maximum) const;
  // From percent to points, or back.
  void ConvertUnits(double maximum);
  bool operator==(const AutoFarmCondition&) const = default;
};
void Fields(auto& json, AutoFarmCondition& condition) {
  json("Mode", condition.mode);
  json("A", condition.a);
  json("B", condition.b);
  json("Units", condition.units);
}

struct AutoFarmRuleDraft {
  AutoFarmCondition target, hp, mp, ally;
  bool party = false, missingEffect = false;
  std::int32_t combat = AutoFarmServerRule::Always, interval = 0, priority = 3;

  static AutoFarmRuleDraft FromServer(const AutoFarmServerRule& rule);
  AutoFarmServerRule ToServer(double maxHp, double maxMp, bool enabled) const;
  bool operator==(const AutoFarmRuleDraft&) const = default;
};
void Fields(auto& json, AutoFarmRuleDraft& draft) {
  json("Target", draft.target);
  json("Hp", draft.hp);
  json("Mp", draft.mp);
  json("Ally", draft.ally);
  json("Party", draft.party);
  json("MissingEffect", draft.missingEffect);
  json("Combat", draft.combat);
  json("Interval", draft.interval);
  json("Priority", draft.priority);
}

// The recommended rules, from a built-in table. Main thread.
struct AutoFarmPresets {
  static std::optional<AutoFarmRuleDraft> For(std::int32_t skillId);
};

}  // namespace orvessa
