/*
 * Checks what world streaming chooses to load and in which order: the chunks a plan takes under
 * its limits, the files a download plan gathers around a place, and the ranking of chunks about a
 * walking player. The fixture's constructor enters the world at Middle, so each test starts with a
 * main region whose planner and catalog are ready. Expected distances follow from chunks 40.96 m
 * wide.
 */
#include "host/delivery/planned_geometry.h"
#include "host/interest/residency_ranking.h"
#include "support/await.h"
#include "world/streaming/region_planner.h"
#include "world_fixture.h"

namespace orvessa {
namespace {

using support::Thrown;
using testing::ElementsAre;
using testing::HasSubstr;

class WorldPlanningTest : public WorldFixture {
 protected:
  WorldPlanningTest() { Enter(Middle); }

  RegionPlan Plan(ChunkIds required, ChunkIds nearby, ResidencyLimits limits = WidestResidency) {
    return Await(Main().planner->Plan(required, nearby, limits, {}));
  }
};

TEST_F(WorldPlanningTest, WhatIsRequiredMustFitAndTheRestIsTakenAsFarAsItDoes) {
  // c7_0 has more triangles than the others.
  const RegionPlan all = Plan({"c1_1"}, {"c7_0", "c1_1", "c2_2"});
  // Required chunks come first, then the nearby ones in the order given; c1_1 is in both lists and
  // appears once.
  EXPECT_THAT(all.Ids(), ElementsAre("c1_1", "c7_0", "c2_2"));
  EXPECT_EQ(all.createdClosures, 3);
  EXPECT_EQ(site.server.Count(BlobOf(Home, "c1_1")), 0) << "a plan reads companions only";

  // The byte limit is exactly what the two small chunks take. c7_0 is offered first but does not
  // fit, and it is passed over without ending the search, so c2_2 still gets in.
  const std::int64_t twoSmall = all.Only({"c1_1", "c2_2"}).perChunkFileBytes;
  const RegionPlan tight = Plan({"c1_1"}, {"c7_0", "c2_2"}, {9, twoSmall});
  EXPECT_THAT(tight.Ids(), ElementsAre("c1_1", "c2_2"));
  // The first plan has already created the closures of both chunks.
  EXPECT_EQ(tight.createdClosures, 0);

  EXPECT_THAT(Thrown([&] { Plan({"c1_1", "c7_0"}, {}, {9, twoSmall}); }), HasSubstr("превышают лимит файлов окна"));
  // Both limits are broken here, and the message is the one about the number of chunks.
  EXPECT_THAT(Thrown([&] { Plan({"c1_1", "c7_0"}, {}, {1, twoSmall}); }), HasSubstr("не помещается в окно загрузки"));
  EXPECT_EQ(Thrown([&] { Plan({}, {"c9_9"}); }), "DataError: Unknown stream chunk");
  // Limits out of range are refused even when there is nothing to plan.
  EXPECT_THROW(Plan({}, {}, {200, 1}), ArgumentError);
}

TEST_F(WorldPlanningTest, ARegionsDownloadPlanHoldsTheChunksAroundAPlace) {
  const std::string index = Await(world->index.FilesOf(West, {})).Index()->path;
  const auto plan = std::make_shared<GameDownloadPlan>();
  const auto add = [&](Vec3 position, double margin) {
    return Await(AddRegion(plan, host.content.regions.session, West, index, position, margin, {}));
  };
  EXPECT_EQ(Thrown([&] { add(FarAway, 10); }), "DataError: No converted geometry covers this character position");
  EXPECT_EQ(plan->FileCount(), 0);
  EXPECT_EQ(add({-630, 0, 20}, 0), 1);
  // Chunk c0_0 ends at x -614.4 and z 40.96. A margin of 25 m reaches x -605 and z 45, so it
  // touches two columns and two rows: c0_0, c1_0, c0_1 and c1_1.
  EXPECT_EQ(add({-630, 0, 20}, 25), 4);
  Await(plan->Ensure({}));
  EXPECT_EQ(site.server.Count(BlobOf(West, "c1_1")), 1);
  EXPECT_EQ(site.server.Count(BlobOf(West, "c2_1")), 0);
}

TEST_F(WorldPlanningTest, TheWayAheadComesBeforeWhatIsBehindAndTheFitCutsTheCircle) {
  // He stands in c4_3 and walks towards c4_7.
  const ChunkIds nearby{"c4_3", "c4_5", "c4_1", "c3_6", "c4_0", "c4_7", "c0_7"};
  const NetworkBudgetOwner owner{world->stream.main, {"c4_3"}, Plan({}, nearby)};
  ResidencyRanking ranking(
      {&owner, 1}, {.center = Middle, .direction = {0, 1}, .nearRadius = 80, .viewRadius = 120, .forwardDistance = 256},
      world->visibility);
  const auto priorities = [&] {
    std::vector<int> all;
    for (const WorldResidencyCandidate& candidate : ranking.candidates) all.push_back(candidate.priority);
    return all;
  };
  EXPECT_THAT(priorities(), ElementsAre(0, 1, 2, 3, 4, 5, 6));
  // The circle shrinks to the far edge of the third candidate, c4_1: it ends at z 81.92, 68.08 m
  // behind z 150. c3_6 and c4_0 lie outside and drop to 6, while c4_7, straight ahead, keeps its
  // 5.
  EXPECT_NEAR(ranking.FitNetworkCircle(3), 68.08, 0.01);
  EXPECT_THAT(priorities(), ElementsAre(0, 1, 2, 6, 6, 5, 6));
}

TEST_F(WorldPlanningTest, FarChunksComeBlurredAndLate) {
  const auto loaded = [&](const char* id) {
    const RegionStreamChunk& chunk = Main().catalog->Chunk(id);
    return std::pair(world->interest.ChunkMipSkip(chunk, Home), world->interest.NetworkChunkLoadPriority(chunk));
  };
  PlayUntil([&] { return world->interest.NetworkViewPlanes(player).has_value(); });  // along +z
  EXPECT_EQ(loaded("c4_2"), std::pair(0, 3));  // 27 m behind him, which counts twice
  EXPECT_EQ(loaded("c4_5"), std::pair(0, 1003));
  // 68.08 m behind him counts as 136.16 m, about as far as c4_7 is ahead, so both have the same
  // priority; only c4_7 is blurred.
  EXPECT_EQ(loaded("c4_1"), std::pair(0, 2008));
  EXPECT_EQ(loaded("c4_7"), std::pair(2, 2008));
  EXPECT_EQ(loaded("c4_0"), std::pair(2, 3013));
}

TEST(ProgressiveCandidatesTest, OffersWhatIsResidentAndAFewMore) {
  // The one new place goes to a, which is listed twice but offered once. c is resident and takes
  // no place, even in the round where it is itself required; d finds no place left.
  for (const char* required : {"b", "c"})
    EXPECT_THAT(RegionPlanner::ProgressiveCandidates({required}, {"a", "b", "a", "c", "d"}, {"c"}, 1),
                ElementsAre("a", "c"));
  // a is required and not resident, so it is left out without using up the place.
  EXPECT_THAT(RegionPlanner::ProgressiveCandidates({"a"}, {"a", "b"}, {}, 1), ElementsAre("b"));
}

}  // namespace
}  // namespace orvessa
