#pragma once

#include <cstdint>
#include <optional>

namespace orvessa {

struct PercentRange {
  std::int32_t min = 0, max = 100;
  bool operator==(const PercentRange&) const = default;
};

// The conditions under which auto-hunt may use a skill, as stored by the server.
struct AutoFarmServerRule {
  static constexpr int LongestInterval = 3600, FirstPriority = 1, LastPriority = 5;
  enum Combat : std::int32_t { Always, InCombat, OutOfCombat };

  bool enabled = false;
  std::int32_t priority = 3;
  PercentRange target, hp, mp;  // the target's HP, and the player's HP and MP
  std::int32_t interval = 0;    // minimum seconds between two uses
  std::int32_t combat = Always;
  std::int32_t targetMp = 100;  // highest MP of a party member, in percent
  bool missingEffect = false, party = false;

  // Compares the rules, but not whether they are enabled.
  bool SameConditions(const AutoFarmServerRule& other) const;
  // True if the rule is the one that the server creates for a skill that nobody has edited.
  bool Untouched() const;
  // True if the rule has no condition at all.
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
  std::int32_t a = 50, b = 80;  // `b` is used only for Between
  bool units = false;           // true: in points; false: in percent

  static AutoFarmCondition FromRange(PercentRange range);
  // `maximum` is the largest value of the gauge, needed for points; 0 if it is unknown.
  PercentRange ToRange(double maximum) const;
  // Converts the bounds from percent to points, or back.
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
