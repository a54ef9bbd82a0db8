#pragma once

#include "ui/toolkit/toolkit_ui.h"
#include "windows/settings/settings_context.h"
#include "windows/shared/view_key.h"

namespace orvessa {

enum class SettingsSection { Graphics, Controls, Interface, Game, Performance, Sound, Voice, Display, Power };

// The body of the settings window: the tabs of the sections, and the pages of the chosen one.
class SettingsPages {
 public:
  SettingsPages(ToolkitUI& toolkit, engine::Device& device) : context{toolkit, device} {}

  // Adds what changes without a press. Rows that the player presses update themselves.
  void Key(ViewKey& key) const;
  void BuildSettings(ToolkitUI::Parent body);
  static std::string SettingsTitle(SettingsSection section);

  SettingsSection section = SettingsSection::Graphics;
  SettingsContext context;
};

}  // namespace orvessa
