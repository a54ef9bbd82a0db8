/*
 * Drives the full map window as a player would, with taps, drags, pinches and packets from the
 * server, then reads back the viewport, destination, marks and visible texts. MapRig opens the
 * window and turns world points into places on the panel, so that tests can tap at server
 * coordinates. The image tests feed the map from sandbox content or a lossy network and wait until
 * textures arrive or fail. The last two tests use no MapRig: one draws without sheet and catalog,
 * the other exercises the marker pool alone.
 */
#include "windows/map/map_window.h"

#include "content/trust/asset_manifest_verifier.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "sandbox/sandbox_content.h"
#include "support/client/careful_player.h"
#include "support/client/damaged_resources.h"
#include "support/client/lossy_network.h"
#include "support/client/window_rig.h"
#include "windows/map/map_marks.h"
#include "windows/map/map_overlays.h"

namespace orvessa {
namespace {

// The full map is open, on the plan of the town.
struct MapRig : WindowRig {
  explicit MapRig(RigOptions options = {}) : WindowRig(std::move(options)) {
    Tap("#radar-viewport");
    LookAtScreen(player);
  }

  // Project gives a place inside the viewport element and ToPanel turns it into a place on the
  // panel, where taps are aimed. The result holds only until the map is next dragged or zoomed.
  Vec2 OnScreen(WorldMapPoint server) const {
    const WorldMapPoint at = map.AtlasViewport().Project(server);
    return player.Get("#full-map-viewport")->ToPanel(Vec2(at.x, at.y));
  }
  void TapAt(WorldMapPoint server) {
    player.Tap(OnScreen(server));
    Settle();
    LookAtScreen(player);
  }

  WorldMiniMap& map = windows.Get<MapWindow>().map;
};

constexpr WorldMapPoint GateStreet{81400, 148000};

TEST(Map, ATapWalksThereUntilItIsStoppedAndARefusalLeavesTheWalkAlone) {
  MapRig rig;
  rig.TapAt(GateStreet);
  rig.Until([&] { return rig.map.Player()->moving; });
  ASSERT_TRUE(rig.Sees("#full-map-destination"));
  EXPECT_NEAR(rig.map.destination.Point()->x, GateStreet.x, 8);

  // The replaced hook answers with a refusal, whose text must appear while the destination stays
  // at x 81400 instead of going to 83000.
  rig.map.hooks.requestMapMove = [](double, double) { return "Туда нельзя"; };
  rig.TapAt({83000, 148000});
  EXPECT_TRUE(rig.Sees("Туда нельзя"));
  EXPECT_NEAR(rig.map.destination.Point()->x, GateStreet.x, 8);

  // A route to (81400, 148000), in two points.
  rig.Receive("fe110f 01 f83d0100 20420200 72f2ffff 0200 50400100 20420200 72f2ffff f83d0100 20420200 72f2ffff");
  // One point more than the route in the packet has, so the line does not consist of the route's
  // points alone.
  EXPECT_EQ(rig.player.Get<MapRouteLine>("#full-map-route")->Points().size(), 3u);

  rig.Tap("#full-map-stop");
  rig.Until([&] { return !rig.map.Player()->moving; });
  EXPECT_FALSE(rig.Sees("#full-map-destination") || rig.Sees("#full-map-stop") || rig.Sees("Туда нельзя"));
}

TEST(Map, DragsPinchesAndObjectivesSendNobodyAnywhere) {
  MapRig rig;
  const Vec2 middle = rig.player.Get("#full-map-viewport")->PanelRect().Center();
  const WorldMapPoint before = rig.map.AtlasViewport().Center();
  // The map follows the finger: 40 panel units down move the centre 20 map units up, at 2 panel
  // units for each map unit.
  rig.player.Drag(middle, middle + Vec2(0, 40), 2);
  EXPECT_NEAR(rig.map.AtlasViewport().Center().y, before.y - 20, 0.5);

  // The fingers close from 200 to 150 apart, so a zoom of 2 becomes 2 * 150 / 200 = 1.5.
  rig.player.Press(middle, 0);
  rig.player.Press(middle + Vec2(200, 0), 1);
  rig.player.Move(middle + Vec2(150, 0), 1);
  rig.player.Release(1);
  rig.player.Release(0);
  EXPECT_NEAR(rig.map.AtlasViewport().Zoom(), 1.5, 0.01);

  std::string picked;
  const Subscription picks = rig.map.ObjectiveSelected.Subscribe([&](const WorldMapObjective& o) { picked = o.id; });
  rig.map.objectives.Put({"well", "Старый колодец", GateStreet, -3470});
  // A near miss of 23 panel units still picks the objective and must not count as a tap on the
  // ground.
  rig.player.Tap(rig.OnScreen(GateStreet) + Vec2(23, 0));
  EXPECT_EQ(picked, "well");
  EXPECT_TRUE(rig.Sees("Старый колодец") && rig.Sees(".objective"));
  EXPECT_FALSE(rig.map.destination.Point());
}

TEST(Map, OtherPlansAreOnlyLookedAtAndTheWorldComesBackAsItWasLeft) {
  MapRig rig;
  rig.Tap("#full-map-scope");
  rig.player.Wheel("#full-map-viewport", 3);
  // A copy, to compare with once other plans have been shown. The assertion after it makes sure
  // that the wheel has moved the zoom above its cover value, since otherwise the comparison could
  // pass with nothing restored.
  const WorldMapViewport left = rig.map.AtlasViewport();
  ASSERT_GT(left.Zoom(), left.CoverZoom());

  rig.Tap("#full-map-plans");
  rig.Tap("#full-map-plan-item-tower-1");
  rig.Tap("#full-map-floor-tower-2");
  EXPECT_EQ(rig.map.ActiveMap().id, "tower-2");
  rig.Tap("#full-map-viewport");
  EXPECT_TRUE(rig.Sees("вы сейчас не здесь"));
  EXPECT_FALSE(rig.map.destination.Point());

  rig.Tap("#full-map-scope");
  EXPECT_EQ(rig.map.AtlasViewport().Zoom(), left.Zoom());
  EXPECT_EQ(rig.map.AtlasViewport().Center(), left.Center());
  rig.Tap("#window-close");
  EXPECT_EQ(rig.map.ActiveMap().id, "dunmar");
}

TEST(Map, WhatHasNoPlaceIsNotMarked) {
  MapRig rig;
  rig.Receive("9f 18000000 58020000 01000000 01000000 02000000 01000000 00000000 05000000 09000000 00000000 03000000");
  rig.Tap("#full-map-scope");
  // Every point gets a place here, so no mark is left out for being off the screen, and a mark
  // with id 600 would reach the check.
  ForEachMapMark(
      rig.map, [](WorldMapPoint where) { return std::optional(ViewPoint(where)); },
      [](const MapMark& mark) { EXPECT_NE(mark.id, 600); });
}

TEST(Map, AFocusedObjectiveIsFollowedOnTheWorldMapUntilItIsGone) {
  MapRig rig;
  WorldMapObjective camp{"camp", "Лагерь", {82000, -115000}, -1000};
  rig.map.objectives.Put(camp);
  rig.map.FocusObjective(camp);
  // Putting the same id again moves the objective by 15000, and the focused view has to move with
  // it.
  camp.point.y = -100000;
  rig.map.objectives.Put(camp);
  rig.Settle();
  EXPECT_EQ(rig.map.AtlasViewport().Center(), WorldMapProjection::ToMap(camp.point));
  rig.Command("invite-party");
  rig.Tap("#party-invitation-reject");
  EXPECT_EQ(rig.map.AtlasViewport().Center(), WorldMapProjection::ToMap(camp.point));
  rig.map.objectives.Remove("camp");
  rig.Settle();
  EXPECT_TRUE(rig.map.AtlasViewport().Screen(MapPointOf(rig.map.Player()->position)));
}

TEST(Map, ImagesThatDidNotComeAreTriedAgainWhenTheWindowOpens) {
  const SandboxContent content;
  MapRig rig;
  const auto request = [&](const Uri& origin) {
    rig.map.images.RequestWorldMapImages(origin, EquipmentReleaseKeyRotation::Deployed().current, rig.folder / "maps",
                                         content.Network());
  };
  EXPECT_TRUE(rig.Sees("Загружаем карту…"));
  request(*SandboxContent::Origin().Resolve("nothing/"));
  rig.Until([&] { return rig.Sees("Не удалось загрузить изображение карты."); });

  rig.Tap("#window-close");
  rig.Tap("#radar-viewport");
  request(SandboxContent::Origin());
  rig.Until([&] { return bool(rig.map.Overview()); });
  EXPECT_FALSE(rig.Sees("#world-map-status"));

  // A missing map does not affect the others, and a map that is shown is not loaded twice.
  Task<SharedMapTexture> missing = rig.map.images.Load("MobileWorldMap/moon"), shown = rig.map.images.Load("dunmar");
  rig.Until([&] { return missing.IsCompleted() && shown.IsCompleted(); });
  EXPECT_FALSE(missing.Wait());
  EXPECT_EQ(shown.Wait()->Get(), rig.map.Overview().Get());
}

TEST(Map, ADamagedImageSwitchesOffItsOwnMapOnly) {
  const auto network = std::make_shared<LossyNetwork>();
  MapRig rig;
  rig.map.images.RequestWorldMapImages(SandboxContent::Origin(), EquipmentReleaseKeyRotation::Deployed().current,
                                       rig.folder / "maps", network);
  rig.Until([&] { return bool(rig.map.Overview()); });
  // The town's image is already loaded, so the damage meets only what is fetched later, here the
  // image of the world.
  network->Damage("blobs/");
  rig.Tap("#full-map-scope");
  rig.Until([&] { return rig.Sees("Не удалось загрузить изображение карты."); });
  EXPECT_EQ(rig.log.Count("OVWorldMap image world failed"), 1);

  rig.Tap("#full-map-scope");
  rig.Until([&] { return bool(rig.map.Overview()); });
  EXPECT_FALSE(rig.Sees("#world-map-status"));
}

TEST(Map, WithoutItsSheetAndCatalogIsDrawnInImmediateModeAndSaysWhatIsMissing) {
  // Must exist before the rig, so that the window is already built without these files.
  const DamagedResources damaged{"MobileInterface/WorldMap.css", "MobileWorldMap/catalog.json"};
  WindowRig rig;
  rig.expectsErrors = true;
  const WorldMiniMap& map = rig.windows.Get<MapWindow>().map;

  rig.player.Tap({1200, 100});
  rig.Until([&] { return map.AtlasVisible(); });
  EXPECT_EQ(map.AtlasStatus(), "Нет исходного атласа карты.");
  rig.player.Frame();
  rig.player.Tap({630, 380});
  EXPECT_TRUE(map.destination.Point());
}

TEST(MapMarkers, LeaveRoomForThePartyAndAreUsedAgain) {
  PanelTester tester;
  const Ref<MapMarkerLayer> layer = tester.Root()->Add<MapMarkerLayer>(22.0f);
  const auto pass = [&](int firstId, int actors, int members) {
    layer->Begin();
    for (int i = 0; i < actors + members; ++i)
      layer->Put({firstId + i, {}, i < actors ? MapMarkerKind::Actor : MapMarkerKind::Party});
    layer->End();
    tester.Frame();
    return std::ranges::count_if(layer->FindAll(".map-marker"), [](const auto& marker) { return marker->IsVisible(); });
  };
  // Actors are put first, yet they must not take all 256 places. Of 300 actors 182 show beside 3
  // party members, 185 in all; with 300 members the same 182 leave 74 places, which makes 256.
  EXPECT_EQ(pass(0, 300, 3), 185);
  EXPECT_EQ(pass(0, 300, 300), 256);
  EXPECT_EQ(pass(0, 0, 0), 0);
  EXPECT_EQ(pass(1000, 5, 0), 5);
  EXPECT_EQ(layer->FindAll(".map-marker").size(), 256u);
  // A marker that kept the class of its former kind would be found twice and push the sum above
  // 256.
  EXPECT_EQ(layer->FindAll(".actor").size() + layer->FindAll(".party").size(), 256u);
}

}  // namespace
}  // namespace orvessa
