/*
 * Checks how chunks of two owners are admitted under shared limits on count and file bytes.
 * Required chunks go first; the others follow by priority, then residency, then nearness and view.
 * The plan keeps that order for each owner.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "runtime/text_numbers.h"
#include "support/await.h"
#include "world/streaming/world_residency_budget.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using Candidates = std::vector<WorldResidencyCandidate>;

WorldResidencyBudgetPlan Select(const Candidates& candidates, ResidencyLimits limits, int viewSector = -1) {
  return WorldResidencyBudget::Select(2, candidates, limits, viewSector);
}

TEST(ResidencyBudgetTest, AdmitsInOrderOfNeedAndSkipsWhatIsTooLarge) {
  const Candidates candidates{
      {.id = "far", .fileBytes = 1, .priority = 3, .distanceSquared = 300},
      {.id = "aside", .fileBytes = 1, .priority = 3, .distanceSquared = 4, .sector = 4},
      {.id = "in view", .fileBytes = 1, .priority = 3, .distanceSquared = 200},
      {.id = "held", .fileBytes = 1, .resident = true, .priority = 3, .distanceSquared = 9000},
      {.id = "large", .fileBytes = 91, .priority = 1},
      {.id = "urgent", .fileBytes = 1, .priority = 2, .distanceSquared = 9000},
      {.id = "floor", .fileBytes = 10, .required = true, .priority = 6},
      {.owner = 1, .id = "far", .fileBytes = 1, .priority = 6},
  };
  // "floor" takes 10 bytes, so "large" would make 101 and is passed over without ending the
  // search. "held" leads its priority by being resident. "in view" (200) and "aside" (4) share the
  // first ring, below 256, where the view decides; "far" (300) is in the next.
  const WorldResidencyBudgetPlan plan = Select(candidates, {7, 100}, 0);
  EXPECT_THAT(plan.ChunksFor(0), ElementsAre("floor", "urgent", "held", "in view", "aside", "far"));
  EXPECT_THAT(plan.ChunksFor(1), ElementsAre("far"));
  // Ten for "floor" and one for each of the six others.
  EXPECT_EQ(plan.fileBytes, 16);
  // Without a view sector, the nearer "aside" takes the fourth place from "in view".
  EXPECT_THAT(Select(candidates, {4, 100}).ChunksFor(0), ElementsAre("floor", "urgent", "held", "aside"));
  EXPECT_EQ(support::Thrown([&] { Select(candidates, {7, 9}); }),
            "DataError: Обязательная земля превышает общий бюджет областей");
}

TEST(ResidencyBudgetTest, OnePassAdmitsTwentyNewChunks) {
  // Residents do not use up the twenty: 10 + 20 admits all 30. In the last case ten are left out
  // as well, but by the limit on chunks and not by the pass, so nothing counts as deferred.
  const struct {
    int resident, room, admitted;
    bool deferred;
  } cases[] = {{0, 99, 20, true}, {10, 99, 30, false}, {0, 20, 20, false}};
  for (const auto& one : cases) {
    Candidates candidates;
    for (int i = 0; i < 30; ++i)
      candidates.push_back({.id = runtime::Concat(i), .fileBytes = 1, .resident = i < one.resident});
    const WorldResidencyBudgetPlan plan = Select(candidates, {one.room, 99});
    EXPECT_EQ(plan.ChunkCount(), one.admitted);
    EXPECT_EQ(plan.deferredOptional, one.deferred);
  }
}

TEST(ResidencyBudgetTest, RefusesWhatCannotBeRanked) {
  // In turn: a repeated identity, no file size, an owner outside 0 and 1, a distance that cannot
  // be compared, and a sector beyond 7. Bad candidates are a DataError, bad limits an
  // ArgumentError.
  for (const WorldResidencyCandidate& bad : Candidates{{.id = "a", .fileBytes = 1},
                                                       {.id = "b"},
                                                       {.owner = 2, .id = "b", .fileBytes = 1},
                                                       {.id = "b", .fileBytes = 1, .distanceSquared = NAN},
                                                       {.id = "b", .fileBytes = 1, .sector = 8}})
    EXPECT_THROW(Select({{.id = "a", .fileBytes = 1}, bad}, {9, 9}), DataError);
  EXPECT_THROW(Select({}, {193, 9}), ArgumentError);
}

}  // namespace
}  // namespace orvessa
