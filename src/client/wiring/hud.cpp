/*
 * Creates the HUD over the controls, the windows and the panel, which must exist first, and adds
 * the panel's blocks and the exit button. Updaters in the interface pass switch the world camera
 * and request the skin. Callbacks that need the HUD for other players fetch it when they run,
 * because that part is built on this one later.
 */
#include "client/wiring/hud.h"

#include "client/client_features.h"
#include "diagnostics/viewer/resource_viewer.h"
#include "engine/render/camera.h"
#include "hud/actions/basic_actions.h"
#include "hud/hud_features.h"
#include "hud/hud_skinning.h"
#include "hud/others_hud.h"
#include "hud/status/idle_watch.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "protocol/localization.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

// The supplies and the shortcuts also give a function that fills a ViewKey; the buttons have none.
// The blocks keep a reference to the panel.
void AddPanelBlocks(HudLayer& layer, InventorySkillsPanel& panel) {
  layer.Add(HudOrder::Supplies,
            {"supplies", [&panel](const HudPlaces& places) { panel.supplies.BuildSupplyBar(places.layer); },
             [&panel](ViewKey& key) { panel.supplies.SupplyBarKey(key); }});
  layer.Add(HudOrder::Toolbar,
            {"the panel's buttons", [&panel](const HudPlaces& places) { panel.BuildToolbar(places.toolbar); }});
  layer.Add(HudOrder::Shortcuts,
            {"shortcuts", [&panel](const HudPlaces& places) { panel.shortcuts.Build(places.layer); },
             [&panel](ViewKey& key) { panel.shortcuts.Key(key); }});
}

// Nothing of the world is drawn behind the loading screen or an error screen.
bool WorldIsShown(const ClientFeatures& f) {
  // Quitting overrides everything else. Otherwise one reason is enough: while reconnecting, the
  // world stays visible even if InWorld is already false.
  return !f.client.applicationQuitting && (f.client.InWorld() || f.client.reconnecting ||
                                           f.regionRecovery.WorldRegionReuseVisible() || f.viewer->IsOpen());
}

}  // namespace

void WireHud(ClientFeatures& f, const FilePath& dataFolder) {
  f.hud = std::make_unique<HudFeatures>(*f.controls, *f.windows, *f.panel);
  HudFeatures& hud = *f.hud;
  hud.Join(f.packets, f.uiPass);
  // The interface is suspended in two of the cases in which the world is still drawn: a reused
  // region and an open viewer.
  f.uiPass.suspended = [&f] { return f.regionRecovery.WorldRegionReuseVisible() || f.viewer->IsOpen(); };
  f.uiPass.updaters.push_back({"world camera", [&f] { f.view.Orbit().View().SetEnabled(WorldIsShown(f)); }});
  hud.Actions().socialActionSent = [&f](int id) { f.othersHud->combat.gestures.Sent(id); };
  hud.Idleness().exempt = [&f] { return f.sandbox.IsVisited(); };
  // The folder is copied into the updater, which runs long after the parameter is gone.
  f.uiPass.updaters.push_back({"HUD skin", [&f, dataFolder] {
                                 const std::optional<ReleaseSource>& source = f.host.GameDelivery();
                                 // Without a delivery or a session nothing is requested; the check
                                 // is repeated whenever the updater runs, so the request follows
                                 // once both are there.
                                 if (!source || !f.client.session) return;
                                 f.hud->Skinning().RequestHudSkin(source->origin, source->key, dataFolder,
                                                                  f.host.configuration.Settings().network);
                               }});
  hud.layer.Add(HudOrder::Toolbar, {"exit button", [&f](const HudPlaces&) { f.exit.BuildExitButton(); }});

  AddPanelBlocks(hud.layer, *f.panel);
}

}  // namespace orvessa
