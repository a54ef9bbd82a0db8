/*
 * Turns skills and their rules into the sorted list and the texts that the auto-hunt windows show.
 * AutoRuleSummary() collects phrases, one for each condition that is set, and joins them into a
 * short line or a full sentence. No state is kept here, so callers must ask again when a rule
 * changes.
 */
#include "inventory/auto_hunt/auto_hunt_skills.h"

#include "data/labels/game_labels.h"
#include "data/tables/skill_tables.h"
#include "protocol/localization.h"
#include "runtime/culture.h"

namespace orvessa {
namespace {

// Above and Below use only the first bound. Between accepts its bounds in either order: 80 and 30
// give "30–80%". Any other mode adds nothing, so an unset condition leaves no trace in the
// summary.
void AddCondition(std::vector<std::string>& parts, const std::string& name, const AutoFarmCondition& condition,
                  Wording wording) {
  const std::string unit = condition.units ? " " + L::T("ед.") : "%", bound = Concat(condition.a, unit);
  const bool sentence = wording == Wording::Sentence;
  if (condition.mode == AutoFarmCondition::Between) {
    parts.push_back(
        Concat(name, ' ', std::min(condition.a, condition.b), "–", std::max(condition.a, condition.b), unit));
  } else if (condition.mode == AutoFarmCondition::Above) {
    parts.push_back(sentence ? L::F("{0} не ниже {1}", name, bound) : name + " ≥ " + bound);
  } else if (condition.mode == AutoFarmCondition::Below) {
    parts.push_back(sentence ? L::F("{0} не выше {1}", name, bound) : name + " ≤ " + bound);
  }
}

}  // namespace

std::string AutoSkillName(MobileGameLabels& labels, const KnownSkill& skill) {
  const std::string name = labels.Skill(skill.id, skill.level, skill.subLevel);
  return name.empty() ? L::F("Навык {0}", skill.id) : name;
}

std::vector<AutoSkill> AutoSkillCandidates(const InventorySkillsStore& bag, const AutoHuntRules& rules,
                                           MobileGameLabels& labels) {
  std::vector<AutoSkill> candidates;
  for (const auto& [id, skill] : *bag.Skills()) {
    if (skill.passive) continue;
    const bool automatic = rules.IsAutoSkill(id);
    // The catalogue has a say only once it is loaded, and a rule received from the server
    // outweighs it. A skill already in automatic use is listed even if refused, so the player can
    // still switch it off.
    const bool refused =
        rules.Unsupported(id) || (AutoUseCatalog::Loaded() && !AutoUseCatalog::SkillAllowed(id) && !rules.Rule(id));
    if (automatic || !refused) candidates.push_back({skill, AutoSkillName(labels, skill), automatic});
  }
  // AutoHuntRulesWindow::Listed() depends on automatic skills coming first. Names are compared by
  // the rules of the current culture; equal ones keep their order.
  std::ranges::stable_sort(candidates, [](const AutoSkill& a, const AutoSkill& b) {
    return a.automatic != b.automatic ? a.automatic : Culture::Current().Compare(a.name, b.name) < 0;
  });
  return candidates;
}

std::string AutoRuleSummary(const AutoFarmRuleDraft& draft, Wording wording) {
  std::vector<std::string> parts;
  AddCondition(parts, L::T("HP цели"), draft.target, wording);
  AddCondition(parts, L::T("моё HP"), draft.hp, wording);
  AddCondition(parts, L::T("моё MP"), draft.mp, wording);
  // The ally's MP matters only for a party rule, so a bound left in a draft without party is not
  // shown.
  if (draft.party) {
    parts.push_back(L::T("на группу"));
    AddCondition(parts, L::T("MP союзника"), draft.ally, wording);
  }
  if (draft.combat == AutoFarmServerRule::InCombat) parts.push_back(L::T("в бою"));
  if (draft.combat == AutoFarmServerRule::OutOfCombat) parts.push_back(L::T("вне боя"));
  if (draft.missingEffect) parts.push_back(L::T("если эффекта нет"));
  if (draft.interval > 0) parts.push_back(AutoIntervalText(draft.interval));
  if (wording == Wording::Line) return parts.empty() ? L::T("по готовности") : Join(parts, " · ");
  return parts.empty() ? L::T("Применяется сразу, как только навык готов.")
                       : Concat(L::T("Применяется, когда: "), Join(parts, ", "), '.');
}

// Minutes are used only if they come out even: 120 gives 2 minutes, while 90 and 45 stay in
// seconds.
std::string AutoIntervalText(int seconds) {
  constexpr int Minute = 60;
  return L::F("не чаще раза в {0}",
              seconds < Minute || seconds % Minute ? L::F("{0} с", seconds) : L::F("{0} мин", seconds / Minute));
}

}  // namespace orvessa
