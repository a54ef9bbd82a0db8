#pragma once

#include "inventory/auto_hunt/auto_hunt_profiles.h"
#include "inventory/auto_hunt/auto_hunt_skills.h"

namespace orvessa {

// Builds the frame that both windows of auto-hunt share.
ToolkitWindow BuildAutoFarmWindow(ToolkitUI& toolkit, ToolkitUI::Parent layer, std::string_view title,
                                  std::string_view name, ToolkitUI::Press close);

// Window with the skills that auto-hunt uses, an editor for the rule of one skill, and the profiles.
class AutoHuntRulesWindow {
 public:
  static constexpr double RefreshSeconds = 0.2;
  enum Tab : int { Conditions, Profiles };

  AutoHuntRulesWindow(WindowSlot& slot, AutoHuntRules& rules, AutoHuntProfiles& profiles)
      : slot(slot), rules(rules), profiles(profiles) {}

  // `skill` may be 0.
  void OpenAutoRules(std::int32_t skill, Tab tab);
  // Drops unsaved changes.
  void Close();
  bool IsOpen() const { return open; }
  void QueueAutoRuleReads();

  // Once a frame, while it is open.
  void Key(ViewKey& key);
  void BuildAutoRulesWindow(ToolkitUI::Parent layer);
  std::string AutoRulesStatus() const;

 private:
  const InventorySkillsStore& Bag() const { return slot.client.stores.inventorySkills; }
  void ShowTab(Tab next);
  std::vector<AutoSkill> Listed();
  void BuildAutoSkillRules(const ToolkitWindow& window);
  void BuildSkillRow(ToolkitUI::Parent list, const AutoSkill& entry);
  std::string AutoRuleListSummary(std::int32_t skill);
  void BuildAutoRuleEditor(ToolkitUI::Parent pane, ToolkitUI::Parent footer, const KnownSkill& skill);
  void BuildEditorButtons(ToolkitUI::Parent footer, std::int32_t skill);

  WindowSlot& slot;
  AutoHuntRules& rules;
  AutoHuntProfiles& profiles;
  bool open = false, showAll = false;
  Tab tab = Conditions;
};

}  // namespace orvessa
