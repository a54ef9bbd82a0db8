/*
 * Connects automatic play with the panels, the packet chain and the windows of the client. While
 * in the world, the rules first check that they still belong to the current character and class,
 * and then the hunt looks at the server's settings. The view key is also the place where the
 * windows are closed outside the world and their open state is published to the rest of the
 * interface.
 */
#include "inventory/auto_hunt/auto_hunt_features.h"

#include "inventory/panel/inventory_skills_panel.h"
#include "ui/shell/ui_pass.h"

namespace orvessa {

// The callbacks keep pointers to this object and its members, so it must stay at its address for
// as long as the panel can call them. `combat` is declared before `autoUse`, which refers to it,
// and is therefore destroyed after it.
AutoHuntFeatures::AutoHuntFeatures(InventorySkillsPanel& panel, UiState& ui, FilePath dataFolder,
                                   std::unique_ptr<AutoUseCombat> fight)
    : slot(panel.slot.windows),
      ui(ui),
      combat(std::move(fight)),
      rules(slot.client, std::move(dataFolder)),
      autoUse(panel.slot, *combat) {
  panel.supplies.saveHpPercent = std::bind_front(&AutoHunt::SaveSupplyHpPercent, &hunt);
  panel.supplies.supplyAllowed = [this] { return CanRequestAutomation(slot.client); };
  panel.shortcuts.configureAutoSkill = [this](std::int32_t skill) {
    rulesWindow.OpenAutoRules(skill, AutoHuntRulesWindow::Conditions);
  };
}

// The window of the rules replaces that of the settings, which returns when the rules are closed. Both make room for a
// game window, which a question of another player opens.
void AutoHuntFeatures::Join(PacketChain& packets, UiPass& uiPass) {
  packets.Set(PacketConsumer::AutoFarmBoard,
              [this](const WorldPacket& packet) { return rules.ApplyAutoFarmBoardPacket(packet.bytes); });
  uiPass.AddKey("autoHuntKey", [this] { return Key(); });
  uiPass.modals.insert(
      uiPass.modals.begin(),
      {{"auto-hunt", [this] { return window.IsOpen() && !rulesWindow.IsOpen() && !ui.open.gameWindow; },
        std::bind_front(&AutoHuntWindow::BuildAutomationWindow, &window)},
       {"auto-hunt rules", [this] { return rulesWindow.IsOpen() && !ui.open.gameWindow; },
        std::bind_front(&AutoHuntRulesWindow::BuildAutoRulesWindow, &rulesWindow)}});
}

void AutoHuntFeatures::Reset() {
  window.Close();
  rulesWindow.Close();
  rules.Reset();
  hunt.Reset();
  autoUse.Reset();
}

void AutoHuntFeatures::WhileInWorld() {
  rules.EnsureAutoRuleScope();
  hunt.Observe();
}

std::int64_t AutoHuntFeatures::Key() {
  if (!slot.client.InWorld()) {
    window.Close();
    rulesWindow.Close();
  }
  ui.open.automationWindow = window.IsOpen() || rulesWindow.IsOpen();
  // Both flags are part of the key, so covering or uncovering the settings changes it, while just
  // the window on top adds its own contents.
  key.Add(window.IsOpen(), rulesWindow.IsOpen());
  if (rulesWindow.IsOpen()) {
    rulesWindow.Key(key);
  } else if (window.IsOpen()) {
    window.Key(key);
  }
  return key.Finish();
}

}  // namespace orvessa
