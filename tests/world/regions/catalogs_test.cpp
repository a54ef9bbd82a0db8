/*
 * Checks how region bounds, the world's tile index, the view policy and the streaming catalogues
 * accept, refuse and rank their input. The refusal tables take one valid JSON text, swap a single
 * piece of it and compare the full error message. Source data and engine have opposite signs on
 * the x axis, so a position in the JSON and the same position in a query differ in that sign. The
 * streaming tests fill a manifest and a matching list of declared files, then build a fresh
 * catalogue from both.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

#include "runtime/json.h"
#include "runtime/text.h"
#include "support/await.h"
#include "world/regions/region_streaming_catalog.h"
#include "world/regions/world_location_catalog.h"
#include "world/regions/world_streaming_rank.h"

namespace orvessa {
namespace {

using support::Thrown;
using testing::ElementsAre;
using testing::IsEmpty;

const std::string Hash(64, 'a');

// Replaces one piece of a text, for which the reader must give this refusal.
struct Mutation {
  std::string what, with, refusal;

  // Changes the first occurrence alone, so a piece must first occur where the change is meant. If
  // it is missing, the expectation fails without stopping the test, and replace then throws
  // out_of_range because the position is npos.
  std::string Of(const std::string& text) const {
    const std::size_t at = text.find(what);
    EXPECT_NE(at, text.npos) << what;
    return std::string(text).replace(at, what.size(), with);
  }
};

TEST(RegionIndexTest, BoundsAreTakenOnlyFromAConsistentIndex) {
  // The camera's 10.0 equals the terrain's 10, so the index is consistent; the longer spelling
  // gives the mutation below a piece that occurs nowhere but in the camera bounds.
  const std::string index = R"({"schema_version":1,"bounds_coordinate_system":"gltf-global-metres",
      "terrain_bounds":{"min":[10,0,20],"max":[30,0,60]}, "geometry_bounds":{"min":[0,-5,0],"max":[99,5,99]},
      "camera_bounds_source":"terrain","camera_bounds":{"min":[10.0,0,20],"max":[30,0,60]}})";
  const Region region = DecodeRegion(index);
  // The terrain's source centre is (20, 0, 40); its x is negated for the engine.
  EXPECT_EQ(region.GetSourceBounds().GetEngineCenter(), Vec3(-20, 0, 40));
  EXPECT_EQ(region.GetSourceBounds().GetInspectionDistance(), 64);
  // Engine x of -10 and -30 are 10 and 30 in the source. The lower edge belongs to the region and
  // the upper edge does not, and the same holds for z at 20 and 60.
  EXPECT_TRUE(region.ContainsEngineXZ(-10, 20));
  EXPECT_FALSE(region.ContainsEngineXZ(-30, 20));
  EXPECT_FALSE(region.ContainsEngineXZ(-10, 60));
  EXPECT_EQ(DecodeRegion(R"({"schema_version":1,"terrain_bounds":{"min":[0,0,0],"max":[1,1,1]}})")
                .GetSourceBounds()
                .GetInspectionDistance(),
            4);

  // The camera takes its bounds from the terrain here, yet a bad geometry box still refuses the
  // index. 3e38 fits in a float but not in the camera's range, and a key that differs in case
  // alone is refused, not ignored.
  for (const Mutation& bad : std::vector<Mutation>{
           {"\"schema_version\":1", "\"schema_version\":2", "Unsupported region bounds schema"},
           {"gltf-global", "local", "Region bounds coordinate system differs from geometry"},
           {":\"terrain\"", ":\"geometry\"", "Camera bounds do not match their exact source"},
           {"10.0", "10.5", "Camera bounds do not match their exact source"},
           {R"({"min":[0,-5,0],"max":[99,5,99]})", "null", "No real source bounds in region metadata"},
           {"[99,5,99]", "[0,-5,99]", "Source region bounds have no surface extent"},
           {"[99,5,99]", "[99,5]", "Некорректные границы ландшафта региона"},
           {"[99,5,99]", "[-1,5,99]", "Некорректные координаты ландшафта региона"},
           {"[99,5,99]", "[3e38,5,99]", "Ландшафт превышает диапазон камеры"},
           {"\"geometry_bounds\"", "\"Geometry_Bounds\"", "Ambiguous source JSON field"},
       })
    EXPECT_EQ(Thrown([&] { DecodeRegion(bad.Of(index)); }), "DataError: " + bad.refusal) << bad.with;
}

TEST(WorldLocationCatalogTest, EveryMapHasExactlyOneTile) {
  const std::string index = R"({"schema_version":1,"tile_size":32768,"coordinate_system":"orvessa-server",
      "tile_offset":[20,18],"locations":[
      {"job_id":"a","source_package":"a.UNR","source_sha256":")" +
                            Hash + R"(","tile_x":20,"tile_y":18,
       "server_min_xy":[0,0],"server_max_xy":[32768,32768],"bounds_max_exclusive":true},
      {"job_id":"b","source_package":"b.unr","source_sha256":")" +
                            Hash + R"(","bounds_max_exclusive":true,
       "tile_x":19,"tile_y":17,"server_min_xy":[-32768,-32768],"server_max_xy":[0,0]}]})";
  // The prepared jobs are compared with the index in both directions of interest: a repeated job
  // and a job without an entry are refused.
  const auto read = [](const std::string& text, std::vector<std::string> jobs = {"a", "b"}) {
    return WorldLocationCatalog(FromJson<WorldLocationManifest>(text), jobs);
  };
  // Tiles round down: -1 lies one tile before the offset (20, 18), so in (19, 17), where
  // truncation would give (20, 18). The upper edge 32768 already belongs to tile 21, which has no
  // map, and the answer is an empty string.
  EXPECT_EQ(read(index).Find(WorldTile::At(32767.9, 0)), "a");
  EXPECT_EQ(read(index).Find(WorldTile::At(-1, -1)), "b");
  EXPECT_EQ(read(index).Find(WorldTile::At(32768, 0)), "");

  EXPECT_EQ(Thrown([&] { read(index, {"a", "b", "a"}); }), "DataError: Duplicate prepared map");
  EXPECT_EQ(Thrown([&] { read(index, {"a", "b", "c"}); }), "DataError: World index does not cover every prepared map");
  // An entry's lower corner must be (tile - offset) * 32768, so (19 - 20) * 32768 = -32768 for
  // "b". The smallest int as tile_x would overflow in that subtraction and has to end as a
  // refusal. The last case moves "b" entirely onto the tile of "a": it agrees with itself, so the
  // clash shows only between entries.
  for (const Mutation& bad : std::vector<Mutation>{
           {"[20,18]", "[18,20]", "World location index header invalid"},
           {"\"b\"", "\"a\"", "World location entry invalid"},
           {"b.unr", "b.unr2", "World location entry invalid"},
           {"[32768,32768]", "[32767,32768]", "World location entry invalid"},
           {"\"tile_x\":19", "\"tile_x\":-2147483648", "World location entry invalid"},
           {R"(19,"tile_y":17,"server_min_xy":[-32768,-32768],"server_max_xy":[0,0])",
            R"(20,"tile_y":18,"server_min_xy":[0,0],"server_max_xy":[32768,32768])", "World tile coordinates conflict"},
       })
    EXPECT_EQ(Thrown([&] { read(bad.Of(index)); }), "DataError: " + bad.refusal) << bad.with;
}

TEST(WorldTileTest, KnowsItsPlaceInTheEnginesSpace) {
  // With x mirrored, -825 lies two tiles past 20, and 1482 lies four tiles past 18.
  EXPECT_EQ(WorldTile::Under({-825, 0, 1482}), (WorldTile{22, 22}));
  // A height that is not a number also gives no tile, although height does not choose between
  // tiles.
  for (const Vec3& nowhere : {Vec3(-100'001, 0, 0), Vec3(0, NAN, 0), Vec3(0, 0, INFINITY)})
    EXPECT_FALSE(WorldTile::Under(nowhere));
  EXPECT_EQ(WorldTile::OfJob("world-21-19"), (WorldTile{21, 19}));
  for (const char* other : {"world-21", "world-21-19-0", "region-21-19", "world--1-19"})
    EXPECT_FALSE(WorldTile::OfJob(other));
  // Tile (20, 18) has a corner at the engine's origin and extends towards negative x and positive
  // z. The point is 3 outside in x and 4 in z, so 9 + 16 = 25; its height of 7 does not count.
  EXPECT_NEAR((WorldTile{20, 18}.RangeSquared({3, 7, -4})), 25, 1e-9);
  EXPECT_NEAR((WorldTile{20, 18}.WidestGap({3, 7, -4})), 400, 1e-9);
}

TEST(MobileWorldPolicyTest, TheViewKeepsItsSectorALittleBeyondTheBorder) {
  // Eight sectors run from the angle -pi to pi, so angle 0 is sector 4 and a quarter turn further
  // is 6. Exactly pi would give 8 and is held at 7.
  EXPECT_EQ(MobileWorldPolicy::Sector(1, 0), 4);
  EXPECT_EQ(MobileWorldPolicy::Sector(0, 1), 6);
  EXPECT_EQ(MobileWorldPolicy::Sector(-1, 0), 7);
  // Turns a fractional sector number back into a direction, so that the cases can be written in
  // sectors: 4 gives the angle 0.
  const auto lookAt = [](int from, double sectors) {
    const double angle = (sectors / 4 - 1) * std::numbers::pi;
    return MobileWorldPolicy::ObserveView(from, std::cos(angle), std::sin(angle));
  };
  // Sector 2 ends at 3. A view 0.2 beyond that border keeps the old sector, 0.3 beyond it changes.
  // The same slack works across the seam from 7 to 0, while -1, no earlier sector, has nothing to
  // keep.
  EXPECT_EQ(lookAt(2, 3.2), 2);
  EXPECT_EQ(lookAt(2, 3.3), 3);
  EXPECT_EQ(lookAt(7, 0.2), 7);
  EXPECT_EQ(lookAt(-1, 0.2), 0);
  // A zero direction has no angle, so the earlier sector stays.
  EXPECT_EQ(MobileWorldPolicy::ObserveView(5, 0, 0), 5);
}

TEST(WorldStreamingRankTest, RingsSectorsAndTheFit) {
  using Rank = WorldStreamingRank;
  // The point is 3 beyond the box in x, inside it in z and 5 above it. Those 5 count as 64 instead
  // of 25, so height weighs more than ground distance.
  EXPECT_EQ(Rank::DistanceSquared({.min = {0, 0, 0}, .max = {9, 5, 9}}, {12, 10, 4}), 9 + 64);
  EXPECT_EQ(Rank::Ring(255.9), 0);
  EXPECT_EQ(Rank::Ring(256), 1);
  // The largest int puts a distance that is not a number behind the rest.
  EXPECT_EQ(Rank::Ring(NAN), 2147483647);
  // Sectors 0 and 7 are neighbours, because the ranks wrap around; without a view sector the rank
  // is 0.
  EXPECT_EQ(Rank::ViewRank(0, 7), 1);
  EXPECT_EQ(Rank::ViewRank(-1, 3), 0);
  // The radius is the distance of the last one kept: two of 1, 3, 5 give 3. Keeping none gives 0,
  // and when everything fits there is no limit.
  for (const auto& [keep, radius] : {std::pair<int, double>{0, 0}, {2, 3}, {3, INFINITY}}) {
    double distances[] = {5, 1, 3};
    EXPECT_EQ(Rank::FitDistance(distances, keep), radius);
  }
}

class RegionStreamingCatalogTest : public testing::Test {
 protected:
  // Adds a chunk: a cube of 10 m whose lowest corner in the engine's space is given.
  void Add(const std::string& id, double x, double z, double y = 0, double height = 10) {
    const DeclaredFile file{id + ".glb", Hash, 20};
    // In the source the cube reaches from -x - 10 to -x, which the catalogue turns back into x to
    // x + 10. The same file goes into the manifest and the declared list, since the two must
    // agree.
    source.chunks.push_back({id, file, {-x, y, z}, {{-x - 10, y, z}, {-x, y + height, z + 10}}});
    declared.push_back(file);
  }
  RegionStreamingCatalog Catalog() const { return {source, index, declared}; }

  // Must stay ahead of the manifest, whose initialiser copies it.
  const DeclaredFile index{"r/region.json", Hash, 5};
  RegionStreamingManifest source{1, index, {}};
  std::vector<DeclaredFile> declared;
};

TEST_F(RegionStreamingCatalogTest, RefusesWhatTheJobDidNotSign) {
  Add("a", 0, 0);
  Add("b", 10, 0);
  // Taken once before the loop, because each round overwrites the manifest with a changed copy.
  const std::string text = ToJson(source), identity = "Stream geometry/bounds identity invalid";
  for (const Mutation& bad : std::vector<Mutation>{
           {"\"bytes\":5", "\"bytes\":6", "Streaming region identity differs"},
           {"a.glb", "c.glb", identity},
           {"\"bytes\":20", "\"bytes\":21", identity},
           {"\"b\"", '"' + std::string(65, 'b') + '"', identity},
           {"\"origin\":[", "\"origin\":[1,", identity},
           {"\"min\":[-10", "\"min\":[10", "Invalid stream bounds"},
           {"\"min\":[-10", "\"min\":[-1000000000", "Invalid stream bounds"},
           {"\"b\"", "\"a\"", "Duplicate stream chunk"},
       }) {
    source = FromJson<RegionStreamingManifest>(bad.Of(text));
    EXPECT_EQ(Thrown([&] { Catalog(); }), "DataError: " + bad.refusal) << bad.with;
  }
}

TEST_F(RegionStreamingCatalogTest, FindsWhatIsAroundOrElseBelow) {
  Add("b", 10, 0);
  Add("a", 0, 0);
  Add("cellar", 0, 0, -50);
  const RegionStreamingCatalog catalog = Catalog();
  EXPECT_EQ(catalog.Chunk("b").origin, Vec3(10, 0, 0));
  // The cube "b" begins at x = 10, exactly 4 from the point, so the radius is inclusive. Results
  // come by identity, not in the order of adding.
  EXPECT_THAT(catalog.AroundOrColumn({6, 1, 5}, 4), ElementsAre("a", "b"));
  EXPECT_THAT(catalog.Around({6, 99, 5}, 4), IsEmpty());
  // Nothing is within 4 at this height, so the search falls back to what lies straight below the
  // point. "b" is left out there, although it is within 4 on the ground.
  EXPECT_THAT(catalog.AroundOrColumn({6, 99, 5}, 4), ElementsAre("a", "cellar"));
  EXPECT_THROW(catalog.Around({NAN, 0, 0}, 4), ArgumentError);
}

TEST_F(RegionStreamingCatalogTest, TheCircleComesInOrderOfUrgency) {
  Add("held", -130, 0);
  Add("dropped", -130, 10);
  Add("on the way", 200, 20);
  Add("beside the way", 200, 40);
  Add("upstairs", 0, 0, 40);
  Add("behind", -60, 0);
  Add("before", 58, 0);
  Add("here", 0, 0);
  Add("bottom", 0, 0, -163.84, 0.005);
  const RegionStreamingCatalog catalog = Catalog();
  // "held" is 121 away: outside the radius of 100 but within 100 + 32, which counts for retained
  // chunks only, so its neighbour "dropped" stays out. "on the way" is 199 ahead and 19 to the
  // side and is let in by the direction; 39 to the side is too much.
  CircularInterest interest{
      .center = {1, 1, 1}, .radius = 100, .nearRadius = 64, .hysteresis = 32, .direction = {2, 0}, .ahead = 128};
  EXPECT_THAT(catalog.SelectCircular(interest, {"held"}),
              ElementsAre("here", "behind", "before", "upstairs", "on the way", "held"));

  interest.viewSector = MobileWorldPolicy::Sector(1, 0);  // within a ring the view decides
  interest.ahead = 0;
  EXPECT_THAT(catalog.SelectCircular(interest), ElementsAre("here", "before", "behind", "upstairs"));

  // "before" lies on the positive side of x, so its 57 becomes 114. That outweighs the view
  // sector, which had put it ahead of "behind".
  const RegionViewPlane backwards(-1, 0, 0, 0);  // what is out of view counts as twice as far
  interest.view = {backwards, backwards, backwards, backwards, backwards, backwards};
  EXPECT_THAT(catalog.SelectCircular(interest), ElementsAre("here", "behind", "before", "upstairs"));
  // The plane ends at x = 0. "before" starts 58 beyond it, past the margin of 4 but within the 60
  // given to retained chunks. There is no limit of distance here, hence "bottom", and the result
  // is ordered by identity.
  EXPECT_THAT(catalog.Select(*interest.view, 4, {"before"}, 60),
              ElementsAre("before", "behind", "bottom", "dropped", "held", "here", "upstairs"));

  EXPECT_EQ(Thrown([&] { catalog.SelectCircular(interest, {"?"}); }), "DataError: Unknown retained chunk");
  EXPECT_THROW(catalog.SelectCircular({.radius = 600, .ahead = 50}), ArgumentError);
}

}  // namespace
}  // namespace orvessa
