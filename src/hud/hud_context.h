#pragma once

#include "controls/control_context.h"
#include "hud/hud_state.h"
#include "ui/shell/interface_document.h"

namespace orvessa {

class CombatInteraction;
class GameWindows;
class InventorySkillsPanel;

// What all blocks of the HUD have access to.
struct HudContext : ControlContext {
  WorldStores& Stores() const { return client.stores; }
  ToolkitUI& Toolkit() const { return document.toolkit; }
  // Null unless the session is in the world.
  GameSession* Session() const { return Entered() ? client.session.get() : nullptr; }
  bool Compact() const { return document.root->HasClass("compact"); }
  bool Narrow() const { return document.root->HasClass("narrow"); }

  HudState& hud;
  CombatInteraction& combat;
  GameWindows& windows;
  InventorySkillsPanel& panel;
};

}  // namespace orvessa
