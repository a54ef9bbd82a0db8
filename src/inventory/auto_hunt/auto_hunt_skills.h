#pragma once

#include "inventory/auto_hunt/auto_hunt_rules.h"

// Lists the skills and describes the rules of auto-hunt for its windows.
namespace orvessa {

class MobileGameLabels;

struct AutoSkill {
  KnownSkill skill;
  std::string name;
  bool automatic = false;
};

std::string AutoSkillName(MobileGameLabels& labels, const KnownSkill& skill);
// Returns the skills that auto-hunt could use: first those that it does use, then by name.
std::vector<AutoSkill> AutoSkillCandidates(const InventorySkillsStore& bag, const AutoHuntRules& rules,
                                           MobileGameLabels& labels);

enum class Wording { Line, Sentence };
std::string AutoRuleSummary(const AutoFarmRuleDraft& draft, Wording wording);
// Returns a text like "не чаще раза в 2 мин".
std::string AutoIntervalText(int seconds);

}  // namespace orvessa
