/*
 * Follows the augmentation dialogue from its opening packet through roll, apply and removal. A
 * Begin call records what is being waited for, and a later server packet, Observe or Fail settles
 * it. The time passed to Begin is what Observe measures against, so both must use the same clock.
 * Finished operations are read from LastOutcome.
 */
#include "state/augmentation/augment_requests.h"
#include "state/social/refusal.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using Op = AugmentOperation;

// The two numbers of the opening packet are both 100; a packet where they differ is refused
// further down.
const std::string MakeOpened = "fe 5200 00 64000000 64000000", RemoveOpened = "fe 5300";
const std::string Rolled = "fe 5700 05000000 06000000 00000000 0000000000000000 0000000000000000 01000000";
const std::string Applied = "fe 0703 01 07000000 05000000 06000000 00000000", Removed = "fe 5900 01000000";
// Only the low halves of the packed options count: 05000100 reads as 0x00010005 and yields 5. The
// price e803 is 1000.
const std::string Quote = "fe 5600 07000000 65000000 05000100 06000200 e803000000000000 01000000";

struct Augmentation : testing::Test {
  void Take(const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex))) << hex; }
  void Roll(double now = 0) {
    // The dialogue is opened before the roll begins, as in each of these tests that roll.
    Take(MakeOpened);
    ASSERT_TRUE(store.BeginRoll(&blade, &stone, now));
  }
  const InventoryItem blade{.objectId = 7, .itemId = 101, .count = 1};
  const InventoryItem stone{.objectId = 9, .itemId = 8723, .count = 2, .type = 5};
  // The same object as blade, but already carrying an augmentation, which is what a removal starts
  // from.
  const InventoryItem melted{.objectId = 7, .itemId = 101, .count = 1, .augmentation2 = 6};
  AugmentStore store;
};

TEST(AugmentRequests, AreTheseBytes) {
  using R = AugmentRequests;
  const std::pair<Bytes, std::string> cases[] = {
      {R::ConfirmTarget(7), "d0 2600 07000000"},
      {R::ConfirmRefiner(7, 9), "d0 2700 07000000 09000000"},
      {R::Roll(7, 9), "d0 3e00 07000000 09000000 00"},
      {R::Apply(7, {5, 6, 0}), "d0 4902 07000000 05000000 06000000 00000000"},
      {R::ConfirmRemove(7), "d0 3f00 07000000"},
      {R::Remove(7), "d0 4000 07000000"},
      {R::Close(), "d0 4802 00"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), Wire(hex));
  EXPECT_THROW(R::Roll(0, 5), RangeError);
  EXPECT_THROW(R::Remove(-1), RangeError);
}

TEST_F(Augmentation, ARollIsAppliedOnlyByItsOwnAnswer) {
  Roll();
  Take(Rolled);
  EXPECT_EQ(store.Candidate(), (AugmentOption{5, 6, 0}));
  // A roll that succeeds yields a candidate, not an outcome; the outcome comes once the candidate
  // is applied.
  EXPECT_EQ(store.OutcomeRevision(), 0);
  ASSERT_TRUE(store.BeginApply(1));
  // The first answer differs in an option and the second names object 8 instead of 7. Both are
  // consumed, but neither ends the pending apply.
  Take("fe 0703 01 07000000 05000000 07000000 00000000");
  Take("fe 0703 01 08000000 05000000 06000000 00000000");
  EXPECT_EQ(store.Operation(), Op::Apply);
  // The apply began at 1, so exactly 8 have passed and it is still waiting.
  store.Observe(9);
  Take(Applied);
  EXPECT_EQ(store.LastOutcome(), (AugmentOutcome{Op::Apply, true, 7, 101, 8723, AugmentOption{5, 6, 0}, ""}));
}

TEST_F(Augmentation, SilenceAndRefusalsAreOutcomes) {
  Roll();
  // At 8 the roll is still pending and at 8.1 it has timed out, so the limit itself does not count
  // as late.
  store.Observe(8);
  EXPECT_TRUE(store.Pending());
  store.Observe(8.1);
  EXPECT_TRUE(store.LastOutcome()->reason.starts_with("Сервер пока не подтвердил"));
  Roll();
  Take("fe 5700 00000000 00000000 00000000 0000000000000000 0000000000000000 00000000");
  EXPECT_EQ(store.LastOutcome()->reason, "Сервер отклонил аугментацию.");
  // A failure during target confirmation is reported under Op::Roll and still names the stone 8723
  // from the previous roll.
  ASSERT_TRUE(store.BeginTarget(&blade, 0));
  store.Fail("нет");
  EXPECT_EQ(*store.LastOutcome(), (AugmentOutcome{Op::Roll, false, 7, 101, 8723, std::nullopt, "нет"}));
}

TEST_F(Augmentation, ADialogueThatOpensMeanwhileWaitsForTheAnswer) {
  Roll();
  // The new dialogue is held back while a roll is unanswered. The answer then opens it in Remove
  // mode and leaves no candidate or target behind from the roll.
  Take(RemoveOpened);
  EXPECT_FALSE(store.IsOpen());
  Take(Rolled);
  EXPECT_TRUE(store.IsOpen() && store.Mode() == AugmentMode::Remove && !store.Candidate());
  EXPECT_EQ(store.Target(), AugmentThing{});
  ASSERT_TRUE(store.BeginRemoveQuote(&melted, 0));
  Take(Quote);
  EXPECT_EQ(store.RemovalOption(), (AugmentOption{5, 6, 0}));
  EXPECT_EQ(store.RemovalPrice(), 1000);
  ASSERT_TRUE(store.BeginRemove(0));
  Take(Removed);
  EXPECT_TRUE(store.LastOutcome()->success);
}

TEST_F(Augmentation, TheServerMayProposeAStone) {
  // With no dialogue open the proposal is consumed without effect; once one is open, the same
  // bytes suggest stone 9.
  Take("fe 5500 09000000 13220000 01");
  EXPECT_EQ(store.SuggestedStoneObjectId(), 0);
  Take(MakeOpened);
  Take("fe 5500 09000000 13220000 01");
  EXPECT_EQ(store.SuggestedStoneObjectId(), 9);
  ASSERT_TRUE(store.BeginTarget(&blade, 0));
  Take("fe 5400 07000000 65000000 01000000");
  ASSERT_TRUE(store.BeginRefiner(&stone, 0));
  // The item id 8723 comes before the object id 9 here, the reverse of the proposal above, and the
  // store still matches it to the stone that was begun.
  Take("fe 5500 13220000 09000000 01");
  EXPECT_EQ(store.Refiner(), (AugmentThing{9, 8723}));
  // Target and refiner are confirmed by now, so the roll needs only the time.
  EXPECT_TRUE(store.BeginRoll(0));
}

TEST_F(Augmentation, RefusesWhatCannotBeAndSurvivesDamage) {
  // "taken" means the packet was accepted and "not its own" that another store may have it. A
  // quote that nobody asked for is taken even with a single byte of body.
  const std::pair<std::string, const char*> cases[] = {
      {"fe 5200 00 64000000 63000000", "Unsupported variation fee event"},
      {"fe 5400 00000000 65000000 01000000", "Invalid variation identity"},
      {"fe 5400 07000000 65000000 00000000", "Invalid variation target acknowledgement"},
      {"fe 5500 09000000 13220000 02", "Invalid variation refiner acknowledgement"},
      {"fe 5600 07", "taken"},
      {"fe 5900 02000000", "Invalid variation flag"},
      {"fe 5800", "not its own"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(store, hex), rule) << hex;
  Roll();
  // Damage is tried once with a roll pending and again with an apply pending, since what is
  // pending decides how an answer is handled.
  ExpectSurvivesDamage(store, {FromHex(Rolled)});
  Take(Rolled);
  store.BeginApply(0);
  ExpectSurvivesDamage(store, {FromHex(Applied), FromHex(MakeOpened)});
}

}  // namespace
}  // namespace orvessa
