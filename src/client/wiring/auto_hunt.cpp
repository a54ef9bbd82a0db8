#include "client/wiring/auto_hunt.h"

#include "client/client_features.h"
#include "controls/control_features.h"
#include "hud/hud_features.h"
#include "inventory/auto_hunt/auto_hunt_features.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "protocol/localization.h"
#include "trade/shop/commerce_panel.h"
#include "windows/chat/chat_lines.h"
#include "windows/game_windows.h"
#include "windows/npc/npc_dialogue_window.h"

namespace orvessa {
namespace {

class SceneCombat final : public AutoUseCombat {
 public:
  explicit SceneCombat(ClientFeatures& f) : f(f), combat(f.controls->combat) {}

  bool Selecting() const override { return combat.Selecting(); }
  bool CommandPending() const override { return combat.CommandPending(); }
  bool Casting() const override { return combat.CastingOwn(); }
  bool Attacking() const override { return combat.IsAttacking(f.client.stores.world.PlayerId()); }
  bool Engaged(std::int32_t id) const override { return combat.Engaged(id); }
  bool Presented(std::int32_t id) const override { return f.actors.Find(id); }
  void AutoSelect(std::int32_t id) override { combat.AutoSelect(id); }
  bool Shopping() const override { return f.windows->Get<CommercePanel>().store.Kind() == CommerceKind::Shop; }

 private:
  ClientFeatures& f;
  CombatInteraction& combat;
};

// Reports what a lost connection has switched off: hunting and potions never run automatically after an entry, so a
// restored connection leaves the character idle among monsters. The player may be looking away, so the message is
// repeated after each further loss, until the next visit to the lobby.
class StoppedByALoss {
 public:
  explicit StoppedByALoss(ClientFeatures& f) : f(f) {}

  void Note() {
    if (std::exchange(lobby, f.client.characters) != f.client.characters) hunt = potions = false;
    hunt |= f.autoHunt->hunt.Active();
    potions |= f.panel->supplies.SupplyActive(SupplyMode::Cp) || f.panel->supplies.SupplyActive(SupplyMode::Mp);
  }
  void Tell() {
    ChatLines& chat = f.windows->Get<ChatLines>();
    // The loss of the connection has closed any open window, so a chat line is needed.
    if (!hunt && !potions) chat.Tell(L::T("Соединение восстановлено"));
    if (hunt) chat.Tell(L::T("Связь прерывалась: автоохота выключена. Включите её снова."));
    if (potions) chat.Tell(L::T("Связь прерывалась: автоматические зелья CP и MP выключены. Включите их снова."));
  }

 private:
  ClientFeatures& f;
  Snapshot<std::vector<CharacterSlot>> lobby;  // identifies a visit to the lobby: each one brings a new list
  bool hunt = false, potions = false;
};

}  // namespace

void WireAutoHunt(ClientFeatures& f, const FilePath& dataFolder) {
  f.autoHunt = std::make_unique<AutoHuntFeatures>(*f.panel, f.ui, dataFolder, std::make_unique<SceneCombat>(f));
  AutoHuntFeatures& autoHunt = *f.autoHunt;
  autoHunt.Join(f.packets, f.uiPass);
  autoHunt.rules.expectSilentAutoFarmReply = [&f] { f.windows->Get<NpcDialogueWindow>().ExpectSilentAutoFarmReply(); };
  f.wires.push_back(f.exit.Opening.Subscribe([&autoHunt] {
    autoHunt.window.Close();
    autoHunt.rulesWindow.Close();
  }));
  const auto stopped = std::make_shared<StoppedByALoss>(f);
  f.wires.push_back(f.reconnect.Lost.Subscribe([stopped] { stopped->Note(); }));
  f.wires.push_back(f.reconnect.Mended.Subscribe([stopped] { stopped->Tell(); }));
  f.controls->combat.autoFarmActive = [&autoHunt] { return autoHunt.hunt.Active(); };
  f.hud->layer.Add(HudOrder::Toolbar, {"auto-hunt", [&autoHunt](const HudPlaces& places) {
                                         autoHunt.window.BuildAutomationToolbar(places.toolbar);
                                       }});
}

}  // namespace orvessa
