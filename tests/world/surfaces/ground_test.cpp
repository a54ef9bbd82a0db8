/*
 * Tests which surfaces count as ground, how names tell plants from other things, and where water
 * begins. The ground tests put objects below a shared anchor, build a WorldSurfaceChunk from them
 * and then ask its static functions for heights, stamps or active chunks. The name and water tests
 * need no scene and call their functions directly.
 */
#include "chunk_fixture.h"
#include "world/ground/tree_names.h"
#include "world/ground/world_ground_exclusion.h"
#include "world/ground/world_surface_chunk.h"
#include "world/water/water_zones.h"

namespace orvessa {
namespace {

using testing::FloatNear;
using testing::Optional;

class Ground : public ChunkFixture {
 protected:
  // Half of the 0.01 thickness lies below the centre, so the upper face is at top.
  MeshRenderer& Slab(std::string name, float top, Material& material) {
    return Put(std::move(name), {{0, top - 0.005f, 0}, {}, {4, 0.01f, 4}}, material);
  }
  // The first candidate with a hit decides, without a comparison with later ones; no hit gives an
  // empty result.
  static std::optional<float> HeightAt(Vec3 position) {
    for (WorldSurfaceChunk* chunk : WorldSurfaceChunk::GroundCandidates(position, true)) {
      if (const std::optional<Hit> hit = chunk->GroundRaycast(position)) return hit->point.y;
    }
    return {};
  }
  static auto Near(float height) { return Optional(FloatNear(height, 0.02f)); }
};

TEST_F(Ground, IsTheNearestFloorWithinReachAndNoPlantWaterOrMarkedThing) {
  Slab("Terrain_1", 0, stone);
  Slab("Street_bridge", 1.5f, stone);
  Slab("OakTree_01", 0.3f, stone);
  Slab("pond", 0.4f, Paint("Sea"));
  Slab("banner", 0.5f, stone).Owner().Add<WorldGroundExclusion>();
  Await(WorldSurfaceChunk::Build(anchor, {}));

  // The slabs at 0.3, 0.4 and 0.5 would give other answers here if they counted.
  EXPECT_THAT(HeightAt({0, 0.4f, 0}), Near(0));
  EXPECT_THAT(HeightAt({0, 0.8f, 0}), Near(0)) << "the bridge is nearer, but too high to step on";
  // The bridge is 0.5 above this point and may be stepped on; at 0.8 it was 0.7 above.
  EXPECT_THAT(HeightAt({0, 1, 0}), Near(1.5f));
  EXPECT_THAT(HeightAt({0, 3.9f, 0}), Near(1.5f));
  EXPECT_FALSE(HeightAt({0, 4.1f, 0}));
  EXPECT_FALSE(HeightAt({0, -0.7f, 0}));
  EXPECT_FALSE(HeightAt({NAN, 0, 0}));
  // Two slabs count, each with two level triangles above and two below: 2 * 4 = 8.
  EXPECT_EQ(anchor->Find<WorldSurfaceChunk>()->TriangleCount(), 8u) << "no walls";
}

TEST_F(Ground, AStampChangesWithWhatIsFoundInItsCellAndNoOther) {
  Slab("floor", 0, stone);
  anchor->SetPosition({10, 0, 10});
  const auto stamps = [] {
    return std::array{WorldSurfaceChunk::GroundStamp({10, 0, 10}), WorldSurfaceChunk::GroundStamp({110, 0, 10}),
                      WorldSurfaceChunk::GroundStamp({-10, 0, 10})};
  };
  auto before = stamps();
  // Each call compares with the call before and then replaces it, so a digit 1 means changed since
  // the last question.
  const auto changed = [&] {
    const auto old = std::exchange(before, stamps());
    return Concat(int(old[0] != before[0]), int(old[1] != before[1]), int(old[2] != before[2]));
  };
  Await(WorldSurfaceChunk::Build(anchor, {}));
  EXPECT_EQ(changed(), "100");
  anchor->SetActive(false);
  EXPECT_EQ(changed(), "100");
  EXPECT_FALSE(HeightAt({10, 0, 10}));
  anchor->SetActive(true);
  EXPECT_EQ(changed(), "100");
  anchor->SetPosition({110, 1, 10});
  StepUntil([&] { return HeightAt({110, 1, 10}).has_value(); });
  // A move touches both the cell it leaves and the one it enters.
  EXPECT_EQ(changed(), "110");
  EXPECT_FALSE(WorldSurfaceChunk::GroundCandidatesNear({127.9f, 1, 10}, 0.2f));
  anchor.Reset();
  EXPECT_EQ(changed(), "010");
}

TEST_F(Ground, ALargeChunkIsCutIntoPartsAndAnAbandonedOneLeavesNothing) {
  Put("rubble", {}, stone, 2049);  // four level triangles each: four more than a part holds
  const CancelSource cancel;
  const Task<> cancelled = WorldSurfaceChunk::Build(anchor, cancel.Token());
  cancel.Cancel();
  // Build may have finished before Cancel was called, and then there is nothing to throw.
  if (!cancelled.IsCompleted()) EXPECT_THROW(Await(cancelled), CancelledError);
  Destroy(anchor->Find<WorldSurfaceChunk>());

  Await(WorldSurfaceChunk::Build(anchor, {}));
  EXPECT_GE(log.Count("parts=2 triangles=8196"), 1);
  anchor.Reset();
  EXPECT_THROW(Await(WorldSurfaceChunk::Build(anchor, {})), CancelledError);
  EXPECT_THAT(WorldSurfaceChunk::Active(), testing::IsEmpty());
}

TEST(PlantNames, AreToldFromStreetsAndLand) {
  for (const char* plant : {"OakTree_01", "tall_grass", "prop.pinetree", "Street_tree", "TREE"})
    EXPECT_TRUE(TreeObject(plant)) << plant;
  // Street holds the letters tree, and in grassland and Bushouse more letters follow the plant's
  // word, so a plain search for the word would not do.
  for (const char* other : {"Street_lamp", "grassland", "tree.house", "Bushouse", ""})
    EXPECT_FALSE(TreeObject(other)) << other;
  EXPECT_TRUE(FoliageMaterial("Street_Tree_01", true));
  EXPECT_FALSE(FoliageMaterial("Streetlamp_01", true));
}

TEST(Waters, HoldAPointUpToTheirSurfaceAndAreMetFromAbove) {
  const Vec3 sea(-825, -37.8f, 1510);
  // The water still holds a point 0.004 above its surface but not one at 0.006, unless a larger
  // margin is passed.
  EXPECT_THAT(WaterZones::Surface(sea + Vec3(0, 0.004f, 0)), Optional(-37.8f));
  EXPECT_FALSE(WaterZones::Surface(sea + Vec3(0, 0.006f, 0)));
  EXPECT_TRUE(WaterZones::Surface(sea + Vec3(0, 0.5f, 0), 0.5f));
  EXPECT_FALSE(WaterZones::Surface(sea * Vec3(-1, 1, 1)));
  EXPECT_EQ(WaterZones::Raycast({sea + Vec3(0, 2, 0), {0, -1, 0}}, 3), sea);
  EXPECT_FALSE(WaterZones::Raycast({sea + Vec3(0, 2, 0), {0, -1, 0}}, 1.9f));
  EXPECT_FALSE(WaterZones::Raycast({sea - Vec3(0, 1, 0), {0, -1, 0}}, 3));
  EXPECT_FALSE(WaterZones::Raycast({sea - Vec3(0, 1, 0), {0, 1, 0}}, 3));
}

}  // namespace
}  // namespace orvessa
