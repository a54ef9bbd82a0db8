/*
 * Probes the sample game's terrain at fixed points: where the floor lies, what blocks a way and
 * where a walk really ends. WalkTowards returns the point it got to, so a way is open when that
 * equals the target, and a barrier shows in how far short it stops.
 */
#include "sample_game/footing.h"
#include "sample_game/terrain.h"
#include "sample_game/townspeople.h"

#include <gtest/gtest.h>

namespace orvessa::sample {
namespace {

using namespace places;

TEST(Footing, PeopleStandFreeOnTheFloorThatTheirPlaceNames) {
  std::vector<Point> all{Square,      WestGate.at, Pasture, Quay,  PierHead, IslePier, Isle,
                         BorderStone, Bridge,      Towpath, Glade, SnowCamp, SnowTower};
  for (const Townsman& townsman : Townspeople) all.push_back(townsman.place.at);
  for (const Point& at : all) {
    EXPECT_NEAR(FloorZ(at.x, at.y, at.z), at.z, 1) << at.x << " " << at.y;
    EXPECT_FALSE(IsBlocked(at.x, at.y, at.z)) << at.x << " " << at.y;
  }
}

TEST(Footing, TheWaysAreOpenAndWallsAreNot) {
  const Point gateStreet{82550, 148000, -3470}, underBridge{63690, 147000, -3740};
  const std::pair<Point, Point> open[] = {{Square, PierHead},
                                          {gateStreet, Pasture},
                                          {BorderStone, {62600, 148000, -3560}},
                                          {{63690, 149000, -3740}, underBridge},
                                          {{82360, -114900, -1000}, {82360, -114550, -880}}};
  for (const auto& [from, to] : open) EXPECT_EQ(WalkTowards(from, to), to) << to.x << " " << to.y;
  EXPECT_GT(WalkTowards({80600, 147500, -3470}, {80000, 147500, -3470}).x, 80500) << "the town's wall";
  EXPECT_LT(WalkTowards({83500, 150300, -3807}, {83500, 149900, -3680}).z, -3780) << "the quay, from the water";
}

TEST(Footing, OnlyWhoIsBoundForTheWaterDropsOffTheQuay) {
  const Point quay{83020, 149970, -3680}, pier{82550, 150500, -3680};
  EXPECT_EQ(WalkTowards(quay, pier).z, quay.z) << "to the pier, across a corner of the harbour";
  // The height of the target decides. Aimed at the height of the quay the walk stays up; aimed at
  // the same spot at WaterLevel it drops and arrives.
  EXPECT_EQ(WalkTowards(quay, {83020, 150200, quay.z}).z, quay.z);
  EXPECT_EQ(WalkTowards(quay, {83020, 150200, WaterLevel}).y, 150200);
}

// A client makes a swimmer stand on a bed that is less than 87 units deep, and on a tread within 20 units of him.
TEST(Footing, InTheHarbourNobodyIsStoodOnWhatHeSwimsOverOrBeside) {
  for (int x = 81250; x < 83900; x += 50) {
    // The treads lie between x 82200 and 82360. They are left out with 50 units on either side,
    // and the ground at the other points must be too deep to stand on.
    if (x < 82150 || x > 82410) EXPECT_LT(GroundZ(x, 150040), WaterLevel - 87) << x;
  }
  const int west = 82200, east = 82360, high = 150100, low = 150290;
  // From the side, a swimmer is stopped at least 20 units short of the high tread: at 82180 or
  // before from the west, at 82380 or beyond from the east.
  EXPECT_LE(WalkTowards({west - 200, high, -3807}, {east, high, -3720}).x, west - 20);
  EXPECT_GE(WalkTowards({east + 100, high, -3807}, {west, high, -3720}).x, east + 20);
  EXPECT_GT(WalkTowards({west - 200, low, -3807}, {west + 80, low, -3813}).x, west)
      << "a low tread is climbed from the side";
  EXPECT_GT(FloorZ(82280, 150299, WaterLevel), WaterLevel - 27) << "over the lowest one nobody swims";
  EXPECT_EQ(WalkTowards({82280, 150600, -3807}, {82280, 149950, -3680}).y, 149950) << "up their front";
}

// The sea is drawn wherever the ground is lower, but only the boxes of water make anybody swim.
TEST(Waters, CoverAllGroundBelowTheirSurface) {
  // Points are sampled every 64 units. Ground less than 3 units below the surface may lie outside
  // the boxes of water.
  constexpr int Step = 64, Puddle = 3;
  for (const Tile& tile : Tiles) {
    for (int y = tile.MinY(); y < tile.MinY() + Tile::Size; y += Step) {
      for (int x = tile.MinX(); x < tile.MinX() + Tile::Size; x += Step)
        ASSERT_TRUE(GroundZ(x, y) > WaterLevel - Puddle || WaterZ(x, y)) << x << ' ' << y;
    }
  }
}

}  // namespace
}  // namespace orvessa::sample
