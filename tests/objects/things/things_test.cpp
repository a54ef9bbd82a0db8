/*
 * Checks how doors, ships, zone walls, ground items and fishing turn server data into models and
 * state. Parsers and stores get hand-written JSON or packet bytes, while the visual parts run in
 * an engine scene with small box templates. Time is passed in as an argument or taken from a
 * manual clock, so a test can look at both sides of a limit.
 */
#include <gmock/gmock.h>

#include "engine/collision/collision_world.h"
#include "engine/resources.h"
#include "engine/scene/scene.h"
#include "objects/doors/server_door_visual.h"
#include "objects/ground_items/ground_item_models.h"
#include "objects/ground_items/nearest_drops.h"
#include "objects/ships/server_vehicle_visual.h"
#include "objects/zone_walls/zone_walls.h"
#include "runtime/workers.h"
#include "state/fishing/fishing_store.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/near.h"
#include "support/hex.h"
#include "support/log_lines.h"
#include "ui/skin/hud_layout.h"
#include "ui/ui_state.h"

namespace orvessa {
namespace {

using support::FromHex;

class Things : public EngineFixture {
 protected:
  // Creates an inactive template: a box of this size, which is not centred.
  SceneObject& Template(Vec3 size) {
    SceneObject& root = SceneObject::Create("template", shelf.Get());
    root.SetActive(false);
    SceneObject& part = SceneObject::Create("part", &root);
    part.SetLocal({{1, 2, 3}, {}, size});
    auto& renderer = part.Add<MeshRenderer>();
    renderer.mesh = cube;
    renderer.materials = {paint};
    return root;
  }

  support::LogLines log;
  Owned<Mesh> cube = Mesh::Create(MeshData::Cube(), true);
  Owned<Material> paint = Material::Create(*engine.resources.ShaderAt("Engine/Unlit"), "paint");
  // Declared last and so destroyed first, while the mesh and paint used by its objects still
  // exist.
  Owned<SceneObject> shelf{SceneObject::Create("shelf")};
};

// ---- Doors

std::string Catalog(std::string_view grades, int doors = 1) {
  const std::string door =
      Concat(R"({"id":7,"centerX":1000,"centerY":0,"baseZ":0,"width":200,"depth":2,"height":100,"angle":90,)",
             R"("original":{"moveTime":2,"scale":{"x":1,"y":1,"z":1},"grades":[)", grades, "]}}");
  return Concat(R"({"schema":1,"native_schema":1,"doors":[)", door, doors == 2 ? "," + door : "", "]}");
}
constexpr std::string_view OneModel = R"("Doors/gate","Doors/gate","Doors/gate","Doors/none","","","Doors/gate")";

TEST(Doors, OneBadDoorSpoilsTheCatalog) {
  EXPECT_THROW(ServerDoorCatalog::Parse(Catalog(R"("","","","","","")")), DataError);
  EXPECT_THROW(ServerDoorCatalog::Parse(Catalog(OneModel, 2)), DataError);
}

TEST(Doors, AThinDoorStillHidesWhatIsBehindIt) {
  const DoorSightBox box = ServerDoorCatalog::Parse(Catalog(OneModel)).Find(7)->sight;
  // The centre of 1000 lies at x = -10. The ray enters after 0.48 of its 2 m, at -9.96, so the
  // door counts as 0.04 thick on either side, though its depth of 2 would give 0.01.
  EXPECT_NEAR(box.Entry({-9, 0.5f, 0.9f}, {-11, 0.5f, 0.9f}).value(), 0.48f, 1e-4f);
  EXPECT_FALSE(box.Entry({-9, 0.5f, 1.1f}, {-11, 0.5f, 1.1f}));
  EXPECT_FALSE(box.Entry({-9, 0.5f, 0}, {-9.9f, 0.5f, 0}));
  // The margin of 16 widens the box by 0.16 on each side: z = 1.1 now lies within 1.16, and the
  // entry moves to x = -9.8, which is 0.4 of the way.
  EXPECT_NEAR(box.Entry({-9, 0.5f, 1.1f}, {-11, 0.5f, 1.1f}, 16).value(), 0.4f, 1e-4f);
  EXPECT_EQ(box.Entry({-10, 0.5f, 0}, {-11, 0.5f, 0}), 0);
}

TEST(Doors, AChangeCountsFromTheArrivalOfItsPacket) {
  DoorMotion even({.moveTime = 2}), eased({.eased = true, .moveTime = 2});
  // The first sample puts the door at rest, here closed at 0, without any motion.
  EXPECT_EQ(even.Sample(true, 9, -1), 0);
  EXPECT_FLOAT_EQ(even.Sample(false, -0.4, 0), 0.2f);
  // The change arrives at 0.5, when the door stands at 0.9 / 2 = 0.45. Half a second of closing
  // takes off 0.25 and leaves 0.2, so a reversal starts from where the door is.
  EXPECT_NEAR(even.Sample(true, 0.5, 1), 0.2f, 1e-6f);
  EXPECT_EQ(eased.Sample(false, 0, 0), 1);
  // At three quarters of the time the smooth curve 3t² - 2t³ gives 0.84375, which leaves 0.15625
  // while closing.
  EXPECT_FLOAT_EQ(eased.Sample(true, 0, 1.5), 0.15625f);
  // The short way from 65000 to 500 crosses the full turn of 65536, so the end is 500 + 65536 and
  // is not brought back into range.
  EXPECT_EQ(DoorMotion::RotatorLerp({0, 65000, 0}, {0, 500, 0}, 1).y, 66036);
}

TEST_F(Things, ADoorShowsOnlyTheModelOfItsLatestGrade) {
  auto& visual = shelf->Add<ServerDoorVisual>(*ServerDoorCatalog::Parse(Catalog(OneModel)).Find(7));
  WorldEntity door;
  door.door = DoorState{};
  const auto grade = [&](int damage) {
    door.door->damageGrade = damage;
    visual.ObserveAt(door, 0);
  };
  grade(0);
  grade(3);
  // Waiting for idle workers gives the model of grade 0 time to arrive as well; it must not appear
  // once grade 3 has been asked for.
  StepUntil([&] { return !visual.LoadError().empty() && WorkersAreIdle(); });
  EXPECT_EQ(std::pair(visual.Ready(), visual.LoadError()),
            std::pair(false, std::string("Original door prefab missing: Doors/none")));
  grade(1);
  StepUntil([&] { return visual.Ready(); });
  door.dead = true;
  grade(1);
  EXPECT_FALSE(visual.Ready());
}

// ---- Ships

TEST_F(Things, AShipCanBeTappedWithAndWithoutItsModels) {
  auto& ship = SceneObject::Create("ship", shelf.Get()).Add<ServerVehicleVisual>(5);
  const auto shipAt = [&](float x, float z) {
    const std::optional<Hit> hit = engine.collision.Cast({{x, 9, z}, {0, -1, 0}}, 20, 1u << 29);
    return hit ? ServerVehicleVisual::Of(*hit) : nullptr;
  };
  Await(ship.LoadNative([](std::string, CancelToken) {
    return Task<Ref<SceneObject>>::Failed(std::make_exception_ptr(IoError("gone")));
  }));
  EXPECT_EQ(log.Count("Ship native model unavailable · gone"), 1);
  EXPECT_EQ(shipAt(2.4f, 0), &ship);

  // The hull's template has been destroyed when the mast arrives.
  const Ref<SceneObject> hull = Template(Vec3(1));
  Await(ship.LoadNative([&](std::string job, CancelToken) {
    const bool isMast = job == "vehicle-boat-mast";
    if (isMast) Destroy(hull);
    TaskSource<Ref<SceneObject>> model;
    model.SetResult(isMast ? Ref<SceneObject>(Template(Vec3(1))) : hull);
    return model.Task();
  }));
  // A template's part sits at x = 1, z = 3, so the ship is now hit there, and the shape that could
  // be tapped at x = 2.4 without models is gone.
  EXPECT_EQ(std::pair(shipAt(1, 3), shipAt(2.4f, 0)), std::pair(&ship, (ServerVehicleVisual*)nullptr));
}

// ---- Zone walls

TEST_F(Things, AWallStandsOnTheLowestLinesOnceTheirGroundHasCome) {
  UiState ui;
  auto layout = std::make_shared<HudLayout>();
  layout->farmZoneEnabled = true;
  layout->farmZoneHeight = 2;
  ui.hudLayout = layout;
  std::optional<float> floor;
  int asked = 0;
  ZoneWalls walls(ui, [&](Vec3) { return ++asked, floor; });
  const auto packet = [](std::string_view lastType) {
    constexpr std::string_view Unused = "00000000 00000000 00000000 00000000";
    return FromHex(Concat("fe 1100 'AutoFarmArea1' 00000000", Unused, "03000000",                     //
                          "02 ''", Unused, "00000000 00000000 64000000  fa000000 00000000 64000000",  // 2.5 m long
                          "02 ''", Unused, "00000000 00000000 c8000000  fa000000 00000000 c8000000",  // its upper edge
                          lastType, "''", Unused, "00000000 00000000 00000000"));
  };
  ASSERT_TRUE(walls.ApplyPrimitivePacket(packet("01"), 0));
  EXPECT_THROW(walls.ApplyPrimitivePacket(packet("03"), 0), DataError);
  EXPECT_EQ(walls.MeshOf("AutoFarmArea1")->VertexCount(), 8u);
  floor = 1.5f;
  for (const double now : {0.9, 1.0}) {
    walls.UpdateServerPrimitives(now);
    // At 0.9 the ground is not taken yet and the wall stands on its line, 0x64 or 1 m up. At 1.0
    // it takes the ground at 1.5, and its top rises by the same 0.5.
    EXPECT_NEAR(walls.MeshOf("AutoFarmArea1")->bounds.Max().y, now < 1 ? 2.12f : 2.62f, 1e-4f);
  }
  asked = 0;
  walls.UpdateServerPrimitives(5);
  EXPECT_EQ(asked, 0);

  // Every fourth name starts with Other, which gets no wall, as Other0 shows. The remaining 22
  // include AutoFarmArea1, which already stands, and the walls stop at 16.
  for (int i = 0; i < 30; ++i)
    walls.ShowPrimitive({Concat(i % 4 ? "AutoFarmArea" : "Other", i), {{{}, {100, 0, 0}}}}, 5);
  EXPECT_EQ(walls.Count(), 16);
  EXPECT_FALSE(walls.MeshOf("Other0"));
  // A primitive without lines removes the wall of that name.
  walls.ShowPrimitive({"AutoFarmArea1", {}}, 5);
  EXPECT_EQ(walls.Count(), 15);
}

// ---- Ground items

TEST(GroundItems, TheNearestAreChosenAndTheSmallerIdBreaksATie) {
  NearestDrops<3> nearest;
  // The fourth offer pushes out the drop at distance 9. Id 8 then displaces id 9, and id 6
  // displaces id 7 at the same distance, while id 10 is too large to get in.
  for (const auto& [distance, id] : {std::pair{9.0, 1}, {4, 7}, {4, 5}, {4, 9}, {1, 8}, {4, 6}, {4, 10}})
    nearest.Offer({distance, id});
  std::vector<int> ids;
  for (const auto& entry : nearest.Sorted()) ids.push_back(entry.objectId);
  EXPECT_THAT(ids, testing::ElementsAre(8, 5, 6));
}

TEST_F(Things, ASwordIsBakedOnceAndLaidFlatAtASizeThatCanBeSeen) {
  GroundItemStatues statues;
  SceneObject& sword = Template({0.2f, 1.5f, 0.05f});
  auto statue = statues.Acquire(sword);
  EXPECT_EQ(statues.Acquire(sword), statue);
  // The part measures 0.2 by 1.5 by 0.05. Its longest side comes to lie along z and everything
  // shrinks to a fifth: 0.04 by 0.01 by 0.3, centred in x and z and 0.004 above the ground.
  const Bounds lying = statue->Extent().Under(Place(GroundItemModels::LayWeaponFlat(statue->Extent())));
  EXPECT_TRUE(Near(lying.Min(), {-0.02f, 0.004f, -0.15f}));
  EXPECT_TRUE(Near(lying.Max(), {0.02f, 0.014f, 0.15f}));
  EXPECT_FALSE(statues.Acquire(SceneObject::Create("empty", shelf.Get())));

  for (int i = 0; i < 18; ++i) statues.Acquire(Template(Vec3(1)));
  Destroy(sword);
  statues.Trim();
  // Nineteen statues were made. Trim keeps 16 that nobody holds and the one held here, although
  // its template is destroyed.
  EXPECT_EQ(statues.Count(), 17) << "one in use stays";
  statue.reset();
  statues.Trim();
  EXPECT_EQ(statues.Count(), 16);
}

// ---- Fishing

TEST(FishingStore, FollowsAnAttemptAndRefusesWhatIsWrong) {
  using enum FishingMotion;
  ManualClock clock;
  FishingStore store(clock);
  // Each row is applied to the state left by the rows before it, so the order counts. The same fe
  // 5a01 packet keeps Cast while an attempt runs, but gives Wait when it is the first sign of one
  // after an end.
  for (const auto& [packet, motion, cast, observed] :
       std::initializer_list<std::tuple<const char*, FishingMotion, bool, bool>>{
           {"fe 1e00 05000000 09 01000000 02000000 03000000 02", Cast, true, true},
           {"fe 5a01 05000000 01 01000000 02000000 03000000", Cast, true, true},
           {"fe 2700 05000000 0a000000 50000000 01 02 01", Wait, true, true},
           {"fe 2800 05000000 09000000 40000000 00 00 01 00000000 00", Pump, true, true},
           {"fe 2800 05000000 08000000 30000000 00 00 02 00000000 00", Reel, true, true},
           {"fe 7c01 01", Reel, true, true},
           {"fe 1f00 05000000 01", End, false, true},
           {"fe 7c01 01", End, false, false},
           {"fe 5a01 05000000 01 01000000 02000000 03000000", Wait, true, true},
           {"fe 1f00 05000000 02", End, false, false}}) {
    ASSERT_TRUE(store.Apply(FromHex(packet), 5, 0)) << packet;
    EXPECT_EQ(std::tuple(store.Actor(5)->motion, store.Actor(5)->lineCast, store.Actor(5)->sessionObserved),
              std::tuple(motion, cast, observed))
        << packet;
  }
  // The last fe 2800 packet carries 0x30, which is 48; the end of the attempt leaves it and the
  // bait readable.
  EXPECT_EQ(std::pair(store.Actor(5)->bait, store.Actor(5)->fishHp), std::pair(WorldPosition{1, 2, 3}, 48));

  const FishingStore before = store;
  for (const char* packet :
       {"fe 2800 05000000 01000000 01000000 00 00 03 00000000 00",
        "fe 2800 05000000 01000000 01000000 00 00 01 ffffffff 00", "fe 2700 05000000 ffffffff 01000000 00 00 00",
        "fe 1f00 00000000 01", "fe 1f00 05000000 01 00", "fe 7c01 02"})
    EXPECT_THROW(store.Apply(FromHex(packet), 5, 0), DataError) << packet;
  EXPECT_THROW(store.Apply(FromHex("fe 7c01 01"), 5, -0.001), DataError);
  // A refused packet must leave no partial change, so the whole store is compared with the copy.
  EXPECT_TRUE(store == before);

  clock.Advance(5);
  // The packets were applied at time 0, and being at the water holds for five seconds, the limit
  // included.
  EXPECT_TRUE(store.AtFishingWater());
  clock.Advance(0.01);
  EXPECT_FALSE(store.AtFishingWater());
  EXPECT_EQ(Hex(FishingRequests::AutoFish(true)), support::Wire("d0 0501 01"));
}

}  // namespace
}  // namespace orvessa
