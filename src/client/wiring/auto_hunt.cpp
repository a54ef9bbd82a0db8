/*
 * Creates the automatic hunt and gives it what it needs from combat, the windows and the HUD. Its
 * rules see the fight through an adapter that passes questions and selections on to the combat
 * controls. In the other direction, the controls can ask whether a hunt is active. The controls,
 * the panel and the HUD must exist before the wiring runs.
 */
#include "client/wiring/auto_hunt.h"

#include "client/client_features.h"
#include "controls/control_features.h"
#include "hud/hud_features.h"
#include "inventory/auto_hunt/auto_hunt_features.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "trade/shop/commerce_panel.h"
#include "windows/game_windows.h"
#include "windows/npc/npc_dialogue_window.h"

namespace orvessa {
namespace {

// Turns the narrow interface of the automatic use into calls on the combat controls, the actors
// and the shop. It stores no state of its own, so answers are current at the time of the call.
class SceneCombat final : public AutoUseCombat {
 public:
  explicit SceneCombat(ClientFeatures& f) : f(f), combat(f.controls->combat) {}

  bool Selecting() const override { return combat.Selecting(); }
  bool CommandPending() const override { return combat.CommandPending(); }
  bool Casting() const override { return combat.CastingOwn(); }
  bool Attacking() const override { return combat.IsAttacking(f.client.stores.world.PlayerId()); }
  bool Engaged(std::int32_t id) const override { return combat.Engaged(id); }
  // Being known to the world is not enough: the actor must be found among those shown.
  bool Presented(std::int32_t id) const override { return f.actors.Find(id); }
  void AutoSelect(std::int32_t id) override { combat.AutoSelect(id); }
  // Only the kind Shop counts; the panel's store may hold other kinds, and those answer false.
  bool Shopping() const override { return f.windows->Get<CommercePanel>().store.Kind() == CommerceKind::Shop; }

 private:
  ClientFeatures& f;
  CombatInteraction& combat;
};

}  // namespace

void WireAutoHunt(ClientFeatures& f, const FilePath& dataFolder) {
  f.autoHunt = std::make_unique<AutoHuntFeatures>(*f.panel, f.ui, dataFolder, std::make_unique<SceneCombat>(f));
  AutoHuntFeatures& autoHunt = *f.autoHunt;
  autoHunt.Join(f.packets, f.uiPass);
  autoHunt.rules.expectSilentAutoFarmReply = [&f] { f.windows->Get<NpcDialogueWindow>().ExpectSilentAutoFarmReply(); };
  // Both windows are closed when the exit opens; the hunt itself is not stopped here.
  f.wires.push_back(f.exit.Opening.Subscribe([&autoHunt] {
    autoHunt.window.Close();
    autoHunt.rulesWindow.Close();
  }));
  f.controls->combat.autoFarmActive = [&autoHunt] { return autoHunt.hunt.Active(); };
  f.hud->layer.Add(HudOrder::Toolbar, {"auto-hunt", [&autoHunt](const HudPlaces& places) {
                                         autoHunt.window.BuildAutomationToolbar(places.toolbar);
                                       }});
}

}  // namespace orvessa
