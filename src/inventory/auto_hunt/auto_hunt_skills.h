#pragma once

#include "inventory/auto_hunt/auto_hunt_rules.h"

// The skills and rules of auto-hunt as its windows list and word them.
namespace orvessa {

class MobileGameLabels;

struct AutoSkill {
  KnownSkill skill;
  std::string name;
  bool automatic = false;
};

std::string AutoSkillName(MobileGameLabels& labels, const KnownSkill& skill);
// What could be used by auto-hunt: first what is, then by name.
std::vector<AutoSkill> AutoSkillCandidates(const InventorySkillsState& bag, const AutoHuntRules& rules,
                                           MobileGameLabels& labels);

enum class Wording { Line, Sentence };
std::string AutoRuleSummary(const AutoFarmRuleDraft& draft, Wording wording);
// "не чаще раза в 2 мин"
std::string AutoIntervalText(int seconds);

}  // namespace orvessa
