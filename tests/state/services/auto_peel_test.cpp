/*
 * Checks the automatic peeling requests and the store that keeps the server's latest ready, result
 * and stop answers. The three kinds are remembered independently, and each has a revision that
 * tells a reader when a new answer has come.
 */
#include "state/auto_peel/auto_peel_store.h"
#include "state/social/refusal.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

const std::string Ready = "fe 0303 01 07000000";
// Reads as success, a total of 5 with 4 remaining, and one reward of 100 pieces of item 57.
const std::string Result =
    "fe 0403 01 0500000000000000 0400000000000000 01000000 39000000 6400000000000000 00000000 00 00";

TEST(AutoPeel, RequestsAreTheseBytes) {
  using R = ItemAutoPeelRequests;
  EXPECT_EQ(Hex(R::Ready(7)), Wire("d0 4402 07000000"));
  EXPECT_EQ(Hex(R::Peel(7, 5, 1)), Wire("d0 4502 07000000 0500000000000000 0100000000000000"));
  EXPECT_EQ(Hex(R::Stop()), Wire("d0 4602 00"));
  // The remaining number must lie between 1 and the total, so 6 of 5, 0 of 0 and 0 of 5 are
  // refused.
  for (const auto& [total, remaining] : {std::pair(5, 6), {0, 0}, {5, 0}})
    EXPECT_THROW(R::Peel(7, total, remaining), RangeError);
}

TEST(AutoPeel, RemembersTheLastAnswerOfEachKind) {
  ItemAutoPeelStore store;
  for (const std::string& hex : {Ready, Result, std::string("fe 0503 00")}) EXPECT_TRUE(store.Apply(FromHex(hex)));
  EXPECT_TRUE(store.ReadyAccepted() && store.ReadyObjectId() == 7 && store.LastSuccess());
  EXPECT_EQ(store.LastRemaining(), 4);
  EXPECT_EQ(store.LastRewards(), (std::vector<ItemAutoPeelReward>{{57, 100}}));
  store.Reset();
  EXPECT_TRUE(store.LastRewards().empty());
  // Reset drops the answers but not the revisions, one for each of the three packets, so readers
  // never see a number go back.
  EXPECT_EQ(store.ReadyRevision() + store.ResultRevision() + store.StopRevision(), 3);
  // The count 0x0101 is 257; it is refused for its size before missing entries matter.
  EXPECT_EQ(RefusalOf(store, "fe 0403 01 0500000000000000 0400000000000000 01010000"), "Wire count exceeds limit");
  EXPECT_EQ(RefusalOf(store, "fe 0603 00"), "not its own");
  ExpectSurvivesDamage(store, {FromHex(Ready), FromHex(Result)});
}

}  // namespace
}  // namespace orvessa
