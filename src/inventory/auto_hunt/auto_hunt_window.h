/*
 * Declares a window that keeps no state of its own: whether it is open is a flag in the shared
 * AutoHunt, and the rest is reached through the references given to the constructor.
 */
#pragma once

#include "inventory/auto_hunt/auto_hunt_rules_window.h"

namespace orvessa {

// The settings of auto-hunt with its switch, and the HUD's button that opens them.
class AutoHuntWindow {
 public:
  AutoHuntWindow(WindowSlot& slot, AutoHunt& hunt, AutoHuntRules& rules, AutoHuntRulesWindow& rulesWindow)
      : slot(slot), hunt(hunt), rules(rules), rulesWindow(rulesWindow) {}

  void OpenAutomation();
  void Close() { hunt.windowOpen = false; }
  bool IsOpen() const { return hunt.windowOpen; }

  void BuildAutomationToolbar(ToolkitUI::Parent toolbar);
  void Key(ViewKey& key) const;
  void BuildAutomationWindow(ToolkitUI::Parent layer);

 private:
  void BuildHunting(ToolkitUI::Parent column);
  void BuildSearch(ToolkitUI::Parent column);
  void BuildSkills(ToolkitUI::Parent body);
  void BuildProfiles(ToolkitUI::Parent body);
  void BuildFooter(ToolkitUI::Parent footer);
  std::string SkillSummary() const;

  // None of these is owned, so all four must outlive the window.
  WindowSlot& slot;
  AutoHunt& hunt;
  AutoHuntRules& rules;
  AutoHuntRulesWindow& rulesWindow;
};

}  // namespace orvessa
