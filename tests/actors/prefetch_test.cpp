/*
 * Drives the queue that prepares the looks of actors ahead of time, and the plan that lists the
 * models an outfit needs. Want hands the queue the full list of wanted jobs, the queue calls
 * Prepare, and Outcomes waits until it is idle and takes the events. The clock is moved by hand,
 * so the pauses between retries take no real time.
 */
#include <gmock/gmock.h>

#include "actors/prefetch/appearance_prefetch_plan.h"
#include "actors/prefetch/appearance_prefetch_queue.h"
#include "runtime/text.h"
#include "support/engine/engine_fixture.h"

namespace orvessa {
namespace {

using Kind = AppearancePrefetchEvent::Kind;
using testing::ElementsAre;

class Prefetch : public EngineFixture {
 protected:
  Prefetch() { queue.Reset("1", "content"); }

  // Jobs are named by one letter. "x" fails, and "w" waits until it is cancelled.
  Task<std::int64_t> Prepare(const AppearancePrefetchKey& key, CancelToken token) {
    // Noted before the failure and the wait, so `started` counts attempts and not successes.
    started += key.modelIdentity;
    if (key.modelIdentity == "x") throw IoError("gone");
    return key.modelIdentity == "w" ? never.Task().Until(token) : Task<std::int64_t>::Done(10);
  }
  void Want(std::string_view jobs) {
    std::vector<AppearancePrefetchInterest> interests;
    for (const char job : jobs) interests.push_back({std::ssize(interests), 1, {"1", "content", {job}}});
    queue.Reconcile(interests);
  }
  std::vector<Kind> Outcomes() {
    Await(queue.WhenIdle());
    std::vector<Kind> kinds;
    for (const AppearancePrefetchEvent& event : queue.DrainEvents()) kinds.push_back(event.kind);
    return kinds;
  }

  ManualClock clock;
  std::string started;
  TaskSource<std::int64_t> never;
  // Declared last, so it is destroyed first, while the clock, `started` and `never` that Prepare
  // uses still exist.
  AppearancePrefetchQueue queue{std::bind_front(&Prefetch::Prepare, this), clock};
};

TEST_F(Prefetch, PreparesEachJobOnceAndRemembersIt) {
  Want("aba");
  EXPECT_THAT(Outcomes(), ElementsAre(Kind::Prepared, Kind::Prepared));
  Want("b");
  Want("ab");
  // b stays wanted throughout, while a is dropped and wanted again; one hit is reported for both
  // calls.
  EXPECT_THAT(Outcomes(), ElementsAre(Kind::CacheHit));
  EXPECT_EQ(started, "ab");
  const AppearancePrefetchInterest twoLooks[] = {{1, 1, {"1", "content", "c"}}, {1, 2, {"1", "content", "d"}}};
  EXPECT_THROW(queue.Reconcile(twoLooks), ArgumentError);
  EXPECT_EQ(queue.Snapshot().used, 2);
}

TEST_F(Prefetch, AFailureIsTriedThreeTimesWithPauses) {
  for (const double pause : {0.0, 4.9, 0.2, 5.0, 5.0}) {
    clock.Advance(pause);
    Want("x");
    Outcomes();
    started += '.';
  }
  // A dot ends each round. The second round comes 4.9 s after the failure and starts nothing, the
  // third at 5.1 s does, and the fifth finds the three attempts used up.
  EXPECT_EQ(started, "x..x.x..");
  EXPECT_EQ(queue.Snapshot().lastError, "IoError: gone");
}

TEST_F(Prefetch, DropsWhatNobodyWantsAnyMore) {
  Want("wa");
  // a waits behind w and is cancelled before it starts, which is why it is missing from `started`
  // further down.
  StepUntil([&] { return started == "w"; });
  Want("b");
  EXPECT_THAT(Outcomes(), ElementsAre(Kind::Cancelled, Kind::Cancelled, Kind::Prepared));
  Want("w");
  StepUntil([&] { return started == "wbw"; });
  queue.Reset("2", "content");
  Want("b");  // of the session that has ended
  EXPECT_THAT(Outcomes(), ElementsAre(Kind::Stale));
  EXPECT_FALSE(queue.IsPrepared({"1", "content", "b"}));
}

TEST_F(Prefetch, APlanNamesWhatWillBeSeen) {
  EquipmentAppearance::Ids worn{};
  worn[7] = 1, worn[8] = 2, worn[10] = 10, worn[11] = 11, worn[9] = 9, worn[12] = 404;
  const WeaponLookup bows = [](int item) {
    return ExternalWeaponBinding{item, Concat("weapon-", item), "Bow", true, {}};
  };
  const ArmorLookup armor = [](std::string profile, int slot, int item, CancelToken) {
    std::optional<ArmorBinding> binding;
    if (item == 10) binding = {item, slot, profile, {{"robe", "", "u"}, {"cuffs", "", "g"}}, {"l"}};
    if (item == 11) binding = {item, slot, profile, {{"trousers", "", "l"}}, {}};
    if (item == 9) binding = {item, slot, profile, {{"gloves", "", "g"}}, {}};
    return Task<std::optional<ArmorBinding>>::Done(binding);
  };
  const auto plan = Await(AppearancePrefetchPlan::Resolve(bows, armor, "melf", {worn, EquipmentAppearance::Ids{}}, {}));
  // The robe's item covers "l", so the trousers are left out, and its cuffs take "g" before the
  // gloves. Item 2 in slot 8 adds no model, and item 404, for which there is no binding, is the
  // one counted as missing.
  EXPECT_THAT(plan.models, ElementsAre("weapon-1", "robe", "cuffs"));
  EXPECT_EQ(plan.missingBindings, 1);
}

}  // namespace
}  // namespace orvessa
