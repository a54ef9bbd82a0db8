#include "client/wiring/combat_hud.h"

#include "client/client_features.h"
#include "controls/control_features.h"
#include "hud/combat/combat_hud.h"
#include "hud/nameplates/nameplates.h"
#include "hud/world_actions/world_actions_panel.h"

namespace orvessa {
namespace {

void WireWorldActions(ClientFeatures& f) {
  f.worldActions = std::make_unique<WorldActionsPanel>(f.controls->movement);
  WorldActionsPanel& panel = *f.worldActions;
  f.packets.Set(PacketObserver::WorldActions, [&](const WorldPacket& packet) { panel.Packet(packet.bytes); });
  f.uiPass.updaters.push_back({"world actions", [&] { panel.Observe(); }});
  // Below the ways out of the world, which the dead need too.
  f.uiPass.modals.insert(f.uiPass.modals.begin(), {"world actions", [&] { return panel.IsOpen(); },
                                                   std::bind_front(&WorldActionsPanel::BuildToolkit, &panel)});
}

}  // namespace

void WireCombatHud(ClientFeatures& f) {
  WireWorldActions(f);
  ControlFeatures& controls = *f.controls;
  const ControlContext& context = controls.movement;
  f.combatHud =
      std::make_unique<CombatHud>(CombatContext{context, controls.combat, controls.movement.swimming, *f.windows});
  CombatHud& hud = *f.combatHud;
  f.nameplates = std::make_unique<Nameplates>(hud.Context());

  f.uiPass.updaters.push_back({"combat block", [&] { hud.Update(f.client.InWorld()); }});
  f.uiPass.updaters.push_back(
      {"nameplates", [&] { f.nameplates->UpdateNameplates(f.client.InWorld() && !f.client.applicationPaused); }});
  f.uiPass.modals.push_back({"dialogue close", [&] { return hud.DialogueCloseWanted(); },
                             std::bind_front(&CombatHud::BuildDialogueCloseAction, &hud)});
}

}  // namespace orvessa
