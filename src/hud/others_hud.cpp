/*
 * Joins the parts of the HUD that concern others to the layer, the packet chain and the UI pass.
 * The parts share the combat context and the movement state, through which the observation tells
 * the nameplates that the player is spectating. The registered callbacks hold pointers to this
 * object, so it must stay in place for as long as they can be called.
 */
#include "hud/others_hud.h"

#include "hud/combat/combat_fallback.h"
#include "hud/hud_features.h"
#include "measure/game_performance.h"
#include "ui/shell/ui_pass.h"

namespace orvessa {

// The nameplates take their context from `combat`, so `combat` must stay declared before them in
// the class.
OthersHud::OthersHud(HudFeatures& hud, Movement& movement)
    : combat(hud, movement),
      nameplates(combat.Context()),
      worldActions(hud.context),
      loot(hud.context),
      observation(hud.context, movement) {
  hud.layer.Add(HudOrder::Loot, {"loot", [this](const HudPlaces& places) { loot.BuildLootToolkit(places.layer); }});
  nameplates.hooks.spectating = [&movement] { return movement.state.spectating; };
}

void OthersHud::Join(PacketChain& packets, UiPass& uiPass) {
  // A paused application counts as not playing. The observation then receives no status, so its
  // bar goes and the spectator view ends until play resumes.
  const auto playing = [&client = combat.Context().client] { return client.InWorld() && !client.applicationPaused; };
  packets.Set(PacketObserver::WorldActions, [this](const WorldPacket& packet) { worldActions.Packet(packet.bytes); });
  uiPass.updaters.push_back({"world actions", [this] {
                               const auto scope = GamePerformance::Measure("UI.WorldActions");
                               worldActions.Observe();
                             }});
  uiPass.updaters.push_back({"combat block", [this] { combat.Update(); }});
  // Registered ahead of the nameplates, whose `spectating` hook reads the flag that this update
  // sets.
  uiPass.updaters.push_back({"observation", [this, playing] { observation.Update(playing()); }});
  uiPass.updaters.push_back({"nameplates", [this, playing] { nameplates.UpdateNameplates(playing()); }});
  // Comes before the windows of the world: an open one waits until this dialog is answered.
  uiPass.screens.insert(uiPass.screens.begin(),
                        {.name = "world actions",
                         .wanted =
                             [this, &client = combat.Context().client] {
                               // The dialog is not wanted during a reconnect, even if the panel is
                               // still open.
                               return client.InWorld() && !client.reconnecting && worldActions.IsOpen();
                             },
                         .build = std::bind_front(&WorldActionsPanel::BuildToolkit, &worldActions),
                         .giveUp = [] {}});  // OthersHud::DrawFallbacks draws the dialog instead
  uiPass.modals.push_back({"dialogue close", [this] { return combat.DialogueCloseWanted(); },
                           std::bind_front(&CombatHud::BuildDialogueCloseAction, &combat)});
}

void OthersHud::DrawFallbacks(const Rect& safe) {
  CombatFallback(combat.Context(), safe).Draw(combat.FallsBack());
  loot.DrawMarkers(safe);
  worldActions.Draw(safe);
}

void OthersHud::Reset() {
  combat.Reset();
  worldActions.Reset();
}

}  // namespace orvessa
