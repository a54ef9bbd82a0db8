#pragma once

#include <memory>

#include "inventory/auto_hunt/auto_hunt_window.h"
#include "inventory/auto_hunt/auto_use.h"

namespace orvessa {

class InventorySkillsPanel;
class UiPass;

// Everything that plays automatically, except the supplies: the server's hunt with its rules and windows, and the
// client's buffs.
class AutoHuntFeatures {
 public:
  AutoHuntFeatures(InventorySkillsPanel& panel, UiState& ui, FilePath dataFolder,
                   std::unique_ptr<AutoUseCombat> combat);

  void Join(PacketChain& packets, UiPass& uiPass);
  // After a disconnect.
  void Reset();

  // ---- Steps of the frame
  void WhileInWorld();  // also while a region is loading
  void WhilePlaying() { autoUse.StepAutoUseOutsideFarm(); }

 private:
  std::int64_t Key();

  WindowSlot& slot;
  UiState& ui;
  const std::unique_ptr<AutoUseCombat> combat;
  ViewKey key;

 public:
  AutoHuntRules rules;
  AutoHunt hunt{slot.client, rules};
  AutoHuntProfiles profiles{slot, hunt, rules};
  AutoHuntRulesWindow rulesWindow{slot, rules, profiles};
  AutoHuntWindow window{slot, hunt, rules, rulesWindow};
  AutoUse autoUse;
};

}  // namespace orvessa
