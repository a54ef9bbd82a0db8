#pragma once

#include "inventory/auto_hunt/auto_hunt.h"
#include "ui/presses/second_press.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Named setups of auto-hunt, which can be applied to any character on the device; and their tab.
class AutoHuntProfiles {
 public:
  static constexpr int LongestName = 32;

  AutoHuntProfiles(WindowSlot& slot, AutoHunt& hunt, AutoHuntRules& rules) : slot(slot), hunt(hunt), rules(rules) {}

  // Each returns a text for the player, or an empty one if there was nothing to do.
  std::string SaveAutoProfile(std::string_view typed, bool overwrite);
  std::string DeleteAutoProfile(const std::string& name);
  // Only adds the changes to the queue.
  std::string ApplyAutoProfile(const std::string& name);

  void BuildAutoProfiles(ToolkitUI::Parent body);
  void DropQuestion() { confirm = {}; }

 private:
  AutoFarmProfileData CaptureAutoProfile(std::string name);
  // Returns an empty text on success, else the error.
  std::string WriteStore();
  std::string Description(const AutoFarmProfileData& profile) const;
  void BuildProfile(ToolkitUI::Parent list, const AutoFarmProfileData& profile, int place);

  WindowSlot& slot;
  AutoHunt& hunt;
  AutoHuntRules& rules;
  std::string autoProfileName;
  SecondPress confirm;
};

}  // namespace orvessa
