/*
 * Creates doors, ships, ground items and fishing, and connects them to the actors, the nameplates
 * and the HUD. The actor pass asks the ships and the fishing how to present an actor. The
 * controls, the actors and both parts of the HUD must exist first, and the callbacks rely on the
 * created objects staying in place.
 */
#include "client/wiring/objects.h"

#include "client/client_features.h"
#include "hud/hud_features.h"
#include "hud/others_hud.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "objects/object_features.h"

namespace orvessa {
namespace {

constexpr double FishingSeconds = 15;  // a player counts as fishing for this long after the last action

}  // namespace

void WireObjects(ClientFeatures& f) {
  f.objects = std::make_unique<ObjectFeatures>(*f.controls, *f.actorFeatures, f.host);
  ObjectFeatures& objects = *f.objects;
  objects.Join(f.packets);
  f.uiPass.updaters.push_back({"door question and zone walls", [&] { objects.OnInterface(); }});
  f.wires.push_back(f.regionEntry.Leaving.Subscribe([&] { objects.LeaveRegion(); }));
  f.wires.push_back(f.regionEntry.PlayerTeleported.Subscribe([&] { objects.cinema.ResetCinema(); }));

  // The third argument is not used; the ships need only the actor and its shown state.
  f.actorPass.presentPassenger = [&](WorldEntity& actor, ShownActor& shown, double) {
    return objects.ships.PresentPassenger(actor, shown);
  };
  f.actorPass.isFishing = [&store = objects.fishing.store](int id) {
    const FishingActor* actor = store.Actor(id);
    // A cast line counts however old the last motion is. Without one, a motion at second 100 still
    // counts at 114.9 but not at 115. An unknown actor is not fishing.
    return actor && (actor->lineCast || store.Now() - actor->motionSeconds < FishingSeconds);
  };
  f.actorPass.tryAnimateFishing = std::bind_front(&Fishing::TryAnimateFishing, &objects.fishing);

  f.othersHud->nameplates.hooks.closedDoorBlocks = std::bind_front(&ServerDoors::ClosedDoorBlocks, &objects.doors);
  f.othersHud->loot.pickup = std::bind_front(&GroundPickup::PickGroundItem, &objects.groundItems.pickup);
  objects.fishingPanel.openInventory = [&f] { f.panel->Show(PanelTab::Inventory); };
  f.hud->layer.Add(HudOrder::GroundItems,
                   {"ground items", [&](const HudPlaces& places) { objects.groundItems.markers.Build(places.layer); }});
  f.hud->layer.Add(HudOrder::Fishing, {"fishing", [&](const HudPlaces& places) {
                                         objects.fishingPanel.BuildFishingContext(places.layer);
                                       }});
}

}  // namespace orvessa
