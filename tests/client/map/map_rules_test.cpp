/*
 * Checks the rules behind the map window: the projection between server and map, the choice of a
 * plan for a place, the limits on objectives, the view's panning and zooming, the sizes of
 * delivered images and the route to a destination. They run on plain values without a window, and
 * most cases sit just inside or just outside a limit. Damaged catalogues, image lists and routes
 * must be refused with a data error.
 */
#include <gmock/gmock.h>

#include "sample_game/places.h"
#include "support/hex.h"
#include "windows/map/map_atlas_catalog.h"
#include "windows/map/map_destination.h"
#include "windows/map/world_map_image_manifest.h"
#include "windows/map/world_map_objectives.h"
#include "windows/map/world_map_viewport.h"

namespace orvessa {
namespace {

using testing::HasSubstr;
using testing::ThrowsMessage;

const WorldMapDefinition World = WorldMapDefinition::MeridelWorld();

TEST(MapProjection, EndsBeforeTheLastEdge) {
  // The scale is 0.0050048828125, so 32768 server units are exactly 164 on the map.
  EXPECT_EQ(WorldMapProjection::ToMap({-131072 + 32768, -262144}), WorldMapPoint(164, 0));
  EXPECT_EQ(WorldMapProjection::ToServer({0, 0}), WorldMapPoint(-131072, -262144));
  EXPECT_TRUE(WorldMapProjection::ToServer({1803.999, 2623.999}));
  // The far edges are excluded: 1803.999 still lies on the map, 1804 does not.
  for (const WorldMapPoint beside : {WorldMapPoint{1804, 0}, {0, 2624}, {-0.1, 0}, {NAN, 0}, {0, INFINITY}})
    EXPECT_FALSE(WorldMapProjection::ToServer(beside));
}

// The port's outline is a triangle valid for heights 0 to 10. The cave has no outline, so its
// whole rectangle counts, and with a scale of 0.5 its width of 100 covers 200 in x.
constexpr std::string_view Atlas = R"({"schema_version":3,"width":1804,"height":2624,"coordinate_origin":"top-left",
  "overview_resource":"MobileWorldMap/world","world_origin_x":-131072.0,"world_origin_y":-262144.0,
  "pixels_per_server_x":0.0050048828125,"pixels_per_server_y":0.0050048828125,"maps":[
  {"id":"port","kind":"town","resource":"MobileWorldMap/port","width":100,"height":100,"scale_x":1,"scale_y":1,
   "min_z":0,"max_z":50,"polygons":[{"min_z":0,"max_z":10,"points":[{"x":0,"y":0},{"x":90,"y":0},{"x":0,"y":90}]}]},
  {"id":"cave","kind":"dungeon","resource":"MobileWorldMap/cave","width":100,"height":100,"scale_x":0.5,"scale_y":1,
   "min_z":0,"max_z":20}]})";

TEST(MapCatalog, GivesTheFirstPlanWhoseOutlineAndHeightsHoldThePlace) {
  const MapAtlasCatalog catalog = MapAtlasCatalog::Read(Atlas);
  // Upper bounds are excluded. At height 10 the port's outline has ended and the cave is found;
  // (60, 60) lies beyond the triangle's slope, as 60 + 60 is more than 90; x = 199 maps to 99.5 of
  // the cave's 100, while 200 falls outside.
  const std::tuple<WorldMapPoint, double, std::string> cases[] = {
      {{10, 10}, 0, "port"}, {{10, 10}, 10, "cave"}, {{60, 60}, 0, "cave"}, {{199, 0}, 19, "cave"},
      {{200, 0}, 0, ""},     {{10, 10}, 20, ""},     {{10, 10}, NAN, ""}};
  for (const auto& [point, z, id] : cases) {
    const WorldMapDefinition* found = WorldMapDefinition::Select(catalog.maps, point, z);
    EXPECT_EQ(found ? found->id : "", id) << point.x << ' ' << z;
  }
  // The mean of the triangle's corners: (0 + 90 + 0) / 3 = 30 on both axes.
  EXPECT_EQ(MapAtlasCatalog::TownAnchor(catalog.maps[0]), WorldMapPoint(30, 30));
}

// The radar would change its scale in the middle of a hunt.
TEST(MapCatalog, HasThePastureOnOnePlanWithTheTown) {
  constexpr int Radius = 900;
  const MapAtlasCatalog catalog = MapAtlasCatalog::BuiltIn();
  const auto planAt = [&](double x) {
    return WorldMapDefinition::Select(catalog.maps, {x, sample::places::Pasture.y}, sample::places::Pasture.z);
  };
  const WorldMapDefinition* town = planAt(sample::places::Square.x);
  ASSERT_TRUE(town);
  // Compares addresses within one catalogue, so the plan must be the very same entry and not
  // merely a similar one.
  for (const int east : {-Radius, 0, Radius}) EXPECT_EQ(planAt(sample::places::Pasture.x + east), town) << east;
}

TEST(MapCatalog, IsRefusedWhole) {
  // Each case swaps the first occurrence of a text in the good atlas, which must therefore contain
  // it. One message stands for faults in the header, the other for faults in a single plan.
  const std::array<std::string_view, 3> cases[] = {
      {":3,", ":2,", "исходной"},
      {"1804", "1805", "исходной"},
      {"-131072.0", "-131071.0", "исходной"},
      {"top-left", "bottom-left", "исходной"},
      {"\"maps\"", "\"plans\"", "исходной"},
      {R"(cave","kind":"dungeon","resource":"MobileWorldMap/cave)",
       R"(port","kind":"dungeon","resource":"MobileWorldMap/port)", "локальной"},
      {"MobileWorldMap/cave", "MobileWorldMap/port", "локальной"},
      {"dungeon", "town", "локальной"},
      {"dungeon", "sea", "локальной"},
      {"\"scale_x\":0.5", "\"scale_x\":0", "локальной"}};
  for (const auto& [good, bad, text] : cases) {
    std::string json(Atlas);
    json.replace(json.find(good), good.size(), bad);
    EXPECT_THAT([&] { MapAtlasCatalog::Read(json); }, ThrowsMessage<DataError>(HasSubstr(std::string(text)))) << bad;
  }
}

TEST(MapObjectives, AreBoundedButMayAlwaysBeReplaced) {
  WorldMapObjectives objectives;
  EXPECT_FALSE(objectives.Put({std::string(129, 'a'), ""}));
  EXPECT_FALSE(objectives.Put({"a", std::string(257, 'a')}));
  EXPECT_FALSE(objectives.Put({"a", "", {NAN, 0}}));
  // Fills all 64 places with titles of the greatest length, 256. A new id is then refused, but a
  // known one may still be replaced.
  for (int i = 0; i < 64; ++i) ASSERT_TRUE(objectives.Put({std::to_string(i), std::string(256, 'a')}));
  EXPECT_FALSE(objectives.Put({"64", ""}));
  EXPECT_TRUE(objectives.Put({"7", "new"}));
  EXPECT_EQ(objectives.Find("7")->title, "new");
}

TEST(MapViewport, ZoomsAboutAPointAndNeverShowsWhatIsBesideTheMap) {
  WorldMapViewport view(World);
  // Before the view has a size, panning does nothing and the centre stays at half of 1804 x 2624.
  view.Pan({100, 0});
  EXPECT_EQ(view.Center(), WorldMapPoint(902, 1312));
  view.Resize(1000, 500);
  const WorldMapPoint under = *view.Hit({100, 50});
  view.Scale(9, {100, 50});
  // The zoom stops at 2, and the place under the fingers must stay there even so.
  EXPECT_EQ(view.Zoom(), 2);
  EXPECT_NEAR(view.Screen(under)->x, 100, 1e-6);
  EXPECT_NEAR(view.Screen(under)->y, 50, 1e-6);

  view.Pan({1e6, 1e6});
  view.Pan({NAN, -5});
  view.Scale(0, {500, 250});
  // At zoom 2 a view of 1000 x 500 shows 500 x 250 of the map, so its centre can come no nearer to
  // the corner than (250, 125). The pan with NAN and the scale of 0 change nothing.
  EXPECT_EQ(view.Center(), WorldMapPoint(250, 125));
  view.FitWorld();
  // The width decides: 1000 / 1804 is greater than 500 / 2624, so the map fills the view and no
  // empty border shows.
  EXPECT_DOUBLE_EQ(view.Zoom(), 1000.0 / 1804);
  EXPECT_FALSE(view.Hit({1000, 0}));
}

TEST(MapImages, MustHaveExactlyTheBytesOfTheirLevels) {
  struct Case {
    int width, height, mips, block;
    std::int64_t bytes;
    const char* refusal;
  };
  // Blocks are rounded up and take 16 bytes each: 1804 x 2624 in blocks of 6 makes 301 x 438, or
  // 2109408 bytes. Halving 2624 down to 1 gives 12 levels, so 13 are refused, and 2817344 is one
  // block too many.
  const Case cases[] = {{1804, 2624, 1, 6, 2109408, nullptr},
                        {1804, 2624, 12, 6, 2817328, nullptr},
                        {1804, 2624, 12, 4, 6315824, nullptr},
                        {1804, 2624, 12, 6, 2817344, "size differs: a"},
                        {4096, 4096, 13, 4, 22369648, "size differs"},
                        {1804, 2624, 13, 6, 2817344, "Invalid world map image"},
                        {4097, 1, 1, 6, 10928, "Invalid world map image"},
                        {6, 6, 1, 7, 16, "Invalid world map image"}};
  const std::string hash(64, 'a');
  for (const Case& c : cases) {
    const WorldMapImageManifest manifest{
        1, hash, {{{"a", c.width, c.height, c.mips, c.block, DeliveredFile::Of(hash, c.bytes)}}}};
    if (c.refusal)
      EXPECT_THAT([&] { manifest.Validate(); }, ThrowsMessage<DataError>(HasSubstr(c.refusal)));
    else
      EXPECT_NO_THROW(manifest.Validate()) << c.bytes;
  }
}

// A route to (2000, 1000) over (0, 0) and (2000, 0).
const Bytes Route = support::FromHex(
    "fe110f 01 d0070000e803000000000000 0300 000000000000000000000000 d00700000000000000000000 "
    "d0070000e803000000000000");

TEST(MapRoute, BelongsToItsGoalAndShortensBehindThePlayer) {
  MapDestination destination;
  EXPECT_FALSE(destination.ApplyMoveRoute(Route));
  // The tolerance is 160 on each axis, not a distance: 161 off in x is refused, while 160 off in
  // both is accepted.
  destination.Set({{2161, 1000}});
  EXPECT_FALSE(destination.ApplyMoveRoute(Route));
  destination.Set({{2160, 840}});
  ASSERT_TRUE(destination.ApplyMoveRoute(Route));
  // A route cut short throws, and the one accepted before stays, as the walk below shows.
  EXPECT_THROW(destination.ApplyMoveRoute(ByteSpan(Route).first(Route.size() - 1)), DataError);

  // Points are dropped once passed and do not come back when the player turns round. At 200 from
  // the first point it is still kept, at 199 from the second that one goes, and the goal itself
  // remains even on arrival.
  const std::pair<WorldMapPoint, std::size_t> walk[] = {{{-200, 0}, 3}, {{300, 300}, 3}, {{600, 100}, 2},
                                                        {{-900, 0}, 2}, {{1801, 0}, 1},  {{2000, 1000}, 1}};
  for (const auto& [player, left] : walk) EXPECT_EQ(destination.AdvanceRoute(player).size(), left) << player.x;
  // A new destination discards the old route.
  destination.Set({{0, 0}});
  EXPECT_TRUE(destination.AdvanceRoute({}).empty());
}

}  // namespace
}  // namespace orvessa
