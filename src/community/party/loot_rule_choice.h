/*
 * Fills a drop-down with the loot rules in number order, from 0 to PartyLootRule::Last, so that an
 * entry's index is the rule number that callers pass in and read back: entry 0 is rule 0.
 */
#pragma once

#include "state/party/party_records.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// A drop-down of the party's loot rules.
inline Ref<DropDown> LootRuleChoice(ToolkitUI::Parent parent, std::string_view name, std::int32_t chosen,
                                    bool enabled) {
  std::vector<std::string> names;
  for (std::int32_t rule = 0; rule <= PartyLootRule::Last; ++rule) names.push_back(PartyLootRule::Name(rule));
  const Ref<DropDown> choice = parent->Add<DropDown>(std::move(names));
  choice->SetName(name);
  choice->AddClass("party-rule");
  choice->SetSilently(chosen);
  choice->SetEnabled(enabled);
  ToolkitUI::FitDropdown(choice);
  return choice;
}

}  // namespace orvessa
