/*
 * Reads two tables, the basic actions with their icon pages and the commands of summoned
 * creatures, and answers lookups from them. Basic actions go through CurrentActions, which keeps
 * one lazily loaded table for each content language, while the summon table is shared by all
 * languages. Returned pointers and references point into these shared tables, so they hold only
 * until a runtime reset drops the tables.
 */
#include "data/tables/action_catalog.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include "data/languages/localized_resource.h"
#include "data/tables/built_in_table.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

struct ActionBank {
  std::vector<ActionEntry> entries;
  std::optional<std::vector<ActionPage>> pages;
};
void Fields(auto& json, ActionBank& bank) {
  json("entries", bank.entries);
  json("pages", bank.pages);
}

struct Actions {
  std::unordered_map<int, ActionEntry> entries;
  std::vector<ActionPage> pages;
};

Actions ReadActions() {
  constexpr int LastId = 65'535;
  const auto bank = ReadTable<ActionBank>(LocalizedResource("Mobile/Actions/actions"));
  // A bank without a page list yields no entries either, while a list that is present but empty
  // passes.
  if (!bank || !bank->pages) return {};
  Actions actions{{}, *bank->pages};
  // For a repeated id, emplace keeps the first entry.
  for (const ActionEntry& entry : bank->entries)
    if (entry.id >= 0 && entry.id <= LastId) actions.entries.emplace(entry.id, entry);
  return actions;
}

// There is a table for each language, so that entries stay valid when the language changes.
using ActionsByLocale = std::map<std::string_view, LazyTable<Actions>>;
std::unique_ptr<ActionsByLocale> NoActionsYet() { return std::make_unique<ActionsByLocale>(); }

// The shared value is a pointer because SharedTable hands out a const reference, yet try_emplace
// must change the map behind it. Map nodes stay in place, so adding a language leaves references
// into the other tables valid. If ReadActions throws, the first caller gets the exception and
// later calls for that language see an empty table.
const Actions& CurrentActions() {
  return SharedTable<NoActionsYet>()
      ->try_emplace(LocalizationService::ContentLocale(), ReadActions)
      .first->second.Get();
}

struct ActionRow {
  int id = 0, skill = 0;
};
void Fields(auto& json, ActionRow& row) {
  json("id", row.id);
  json("skill", row.skill);
}

struct TemplateRow {
  int id = 0;
  std::optional<std::vector<int>> actions;
};
void Fields(auto& json, TemplateRow& row) {
  json("id", row.id);
  json("actions", row.actions);
}

struct SummonBank {
  std::optional<std::vector<ActionRow>> actions;
  std::vector<int> passive;
  std::optional<std::vector<TemplateRow>> templates;
};
void Fields(auto& json, SummonBank& bank) {
  json("actions", bank.actions);
  json("passive", bank.passive);
  json("templates", bank.templates);
}

struct Summons {
  std::unordered_map<int, int> skills;
  std::unordered_map<int, std::vector<int>> templates;
  std::vector<int> passive;
};

// An Error is logged and becomes an empty result, which SharedTable keeps, so the read is not
// repeated before a reset. For a repeated id the last skill row wins, but the first template row.
Summons ReadSummons() try {
  const auto bank = ReadTable<SummonBank>("Mobile/Actions/summon-actions");
  if (!bank || !bank->actions || !bank->templates) return {};
  Summons summons{{}, {}, bank->passive};
  for (const ActionRow& row : *bank->actions)
    if (row.id >= 0 && row.skill >= 1) summons.skills[row.id] = row.skill;
  for (const TemplateRow& row : *bank->templates)
    if (row.id >= 1 && row.actions) summons.templates.emplace(row.id, *row.actions);
  return summons;
} catch (const Error& error) {
  LogWarning("OVSummon actions table unreadable · ", error.Message());
  return {};
}

}  // namespace

const ActionEntry* MobileActionCatalog::Find(int id) { return FindRow(CurrentActions().entries, id); }

const std::vector<ActionPage>& MobileActionCatalog::Pages() { return CurrentActions().pages; }

const ActionPage* MobileActionCatalog::PageOf(const ActionEntry& entry) {
  return entry.page >= 0 && entry.page < std::ssize(Pages()) ? &Pages()[entry.page] : nullptr;
}

int SummonActionCatalog::SkillOf(int action) {
  const int* skill = FindRow(SharedTable<ReadSummons>().skills, action);
  return skill ? *skill : 0;
}

const std::vector<int>& SummonActionCatalog::For(int templateId) {
  static const std::vector<int> none;
  const std::vector<int>* actions = FindRow(SharedTable<ReadSummons>().templates, templateId);
  return actions ? *actions : none;
}

// Only actions that cast a skill are checked against the template's list. An unknown template has
// an empty list, so those actions are refused for it.
bool SummonActionCatalog::Allowed(int action, int templateId) {
  return !IsSkillAction(action) || std::ranges::count(For(templateId), action) > 0;
}

bool SummonActionCatalog::Passive(int templateId) {
  return std::ranges::count(SharedTable<ReadSummons>().passive, templateId) > 0;
}

}  // namespace orvessa
