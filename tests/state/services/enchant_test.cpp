/*
 * Drives two enchanting stores, one for a single item and one for a batch, with hand-written
 * packets and compares their state and request bytes. In both, a Begin call opens a wait, Apply
 * feeds the server's answer and Observe moves the clock. For a single item the order is scroll,
 * target, attempt; for a batch it is start, then check or enchant. What an answer means depends on
 * the wait that is open, so the fixtures first bring the store to the right step.
 */
#include "state/enchant/item_enchant_requests.h"
#include "state/enchant/multi_enchant_store.h"
#include "state/social/refusal.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using Pending = ItemEnchantPending;

// Scroll 955, and items 7 and 8.
const std::string Armed = "7c bb030000", ScrollAnswer = "fe 5301 09000000", TargetAnswer = "fe 8200 07000000";
// Each row is six 32-bit numbers. The third is the chance in hundredths of a percent: 050d0000 is
// 3333 for item 7, and item 8 has 0.
const std::string Chances =
    "fe e402 02000000 07000000 64000000 050d0000 01000000 02000000 03000000"
    "08000000 64000000 00000000 01000000 02000000 03000000";
const std::string FailReward = "fe e302 07000000 01000000 02000000 01000000 b2050000 0c000000";

// Builds a result packet whose fields between count and level are zero, as an accepted result
// needs. The tests vary code, item, count and level, and write the packet by hand to break the
// zero part.
std::string Result(std::string code, std::string item, std::string count, std::string level) {
  return "87" + code + item + count + "00000000" + "0000000000000000" + level;
}
const std::string Success = Result("00000000", "65000000", "0100000000000000", "04000000");

struct ItemEnchant : testing::Test {
  void Take(const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex))) << hex; }
  // Brings the store to the point where an attempt may begin: scroll armed, item 7 accepted as the
  // target and its chance known.
  void Accept() {
    Take(Armed);
    ASSERT_TRUE(store.BeginTarget(7, 0));
    Take(TargetAnswer);
    Take(Chances);
  }
  ItemEnchantStore store;
};

TEST_F(ItemEnchant, RequestsAreTheseBytes) {
  using R = ItemEnchantRequests;
  // The enchant request is built from the store, so the target must be accepted first; an empty
  // store makes it throw, as the last check shows.
  Accept();
  const std::pair<Bytes, std::string> cases[] = {{R::Target(7), "d0 4900 07000000"},
                                                 {R::Enchant(store), "5f 07000000"},
                                                 {R::Cancel(), "d0 4b00"},
                                                 {R::Scroll(9, 0), "d0 e400 09000000 00000000"},
                                                 {R::FailReward(7), "d0 2802 07000000"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), Wire(hex));
  EXPECT_THROW(R::Target(0), RangeError);
  EXPECT_THROW(R::Enchant({}), InvalidOperationError);
}

TEST_F(ItemEnchant, ATargetNeedsItsAcceptanceAndItsChanceInEitherOrder) {
  // The second pass reuses the store of the first, so it also shows that a newly armed scroll
  // starts the choice of a target afresh.
  for (const bool chanceFirst : {false, true}) {
    Take(Armed);
    EXPECT_EQ(store.ScrollItemId(), 955);
    ASSERT_TRUE(store.BeginTarget(7, 0));
    Take(chanceFirst ? Chances : TargetAnswer);
    // One of the two packets alone does not end the wait, whichever comes first.
    EXPECT_EQ(store.Pending(), Pending::Target);
    Take(chanceFirst ? TargetAnswer : Chances);
    EXPECT_TRUE(store.CanEnchant());
    EXPECT_EQ(store.ChanceBasisPoints(), 3333);
  }
  EXPECT_EQ(store.Chances().at(8), 0);
  Take(FailReward);
  EXPECT_EQ(store.FailRewards().at(7), (ItemEnchantFailReward{1458, 12}));
}

TEST_F(ItemEnchant, AResultKnowsWhetherItWasAskedForEvenAfterTheWait) {
  Accept();
  Take(Success);
  // No attempt was begun, so the result is kept but marked as not requested.
  EXPECT_FALSE(store.LastResult()->requested);
  Accept();
  ASSERT_TRUE(store.BeginAttempt(5));
  EXPECT_FALSE(store.BeginTarget(8, 5));
  // The attempt began at 5 and the wait is 10 seconds. At exactly 15 it still runs; at 15.1 it has
  // expired.
  store.Observe(15);
  EXPECT_EQ(store.Pending(), Pending::Attempt);
  store.Observe(15.1);
  EXPECT_TRUE(store.Uncertain() && store.Notice().starts_with("Ответ не получен"));
  // After the time-out the outcome is unknown, so a new target stays blocked until a result
  // arrives.
  EXPECT_FALSE(store.BeginTarget(8, 16));
  // The late result still belongs to the expired attempt: it counts as requested and clears both
  // the uncertainty and the notice.
  Take(Success);
  EXPECT_TRUE(store.LastResult()->requested && !store.Uncertain() && store.Notice().empty());
  EXPECT_EQ(store.LastResult()->enchantLevel, 4);
}

TEST_F(ItemEnchant, ScrollsAreAcceptedRefusedAndCancelled) {
  store.OpenLocal();
  ASSERT_TRUE(store.BeginScroll(9, 955, 0));
  Take(ScrollAnswer);
  EXPECT_EQ(store.ScrollItemId(), 955);
  ASSERT_TRUE(store.BeginScroll(10, 956, 0));
  // Object 0 is a refusal. The earlier scroll 955 stays armed and 956 is dropped.
  Take("fe 5301 00000000");
  EXPECT_EQ(store.ScrollItemId(), 955);
  EXPECT_EQ(store.Notice(), "Этот свиток не подходит для заточки.");
  ASSERT_TRUE(store.BeginTarget(7, 0));
  // A refused target, unlike a refused scroll, leaves the store uncertain; here the cancel answer,
  // code 2, clears that and the armed scroll.
  Take("fe 8200 00000000");
  EXPECT_TRUE(store.Uncertain());
  ASSERT_TRUE(store.BeginCancel(0));
  EXPECT_FALSE(store.BeginCancel(0));
  Take(Result("02000000", "00000000", "0000000000000000", "00000000"));
  EXPECT_EQ(store.ScrollItemId(), 0);
  EXPECT_FALSE(store.Uncertain());
}

TEST_F(ItemEnchant, RefusesWhatCannotBeAndSurvivesDamage) {
  const std::string none = "00000000", one = "0100000000000000", nothing = "0000000000000000";
  // Each packet is paired with the message of the rule it must break, so a refusal for some other
  // reason fails the test. The count ab0a0000 is 2731 with no rows behind it, and the limit is
  // reported before the missing data. The chance 11270000 is 10001, one above a full 10000.
  const std::pair<std::string, const char*> cases[] = {
      {"7c 00000000", "Invalid item enchant identity"},
      {Result("03000000", none, nothing, none), "Unsupported Main520 item enchant result"},
      {Result("01000000", "b2050000", one, "01000000"), "Invalid crystal result"},
      {Result("04000000", "b2050000", nothing, none), "Invalid empty item enchant result"},
      {Result("0a000000", "65000000", "0200000000000000", none), "Invalid enchanted item result"},
      {"87 00000000 65000000" + one + "01000000" + nothing + none, "Unsupported item enchant reward fields"},
      {"fe 8200 ffffffff", "Invalid enchant target ACK"},
      {"fe 5301 ffffffff", "Invalid enchant scroll ACK"},
      {"fe e402 ab0a0000", "Wire count exceeds limit"},
      {"fe e402 01000000 07000000 64000000 11270000 01000000 02000000 03000000", "Invalid Main520 enchant probability"},
      {"", "Invalid item enchant frame"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(store, hex), rule) << hex;
  // A target request is left open so that the damaged packets meet a store that is waiting for an
  // answer.
  Take(Armed);
  store.BeginTarget(7, 0);
  ExpectSurvivesDamage(store, {FromHex(FailReward), FromHex(TargetAnswer), FromHex(Chances), FromHex(Success)});
}

struct MultiEnchant : testing::Test {
  void Take(const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex))) << hex; }
  // Leaves the store waiting for a batch result. The start answer must name scroll 9 and carry
  // status 0, or BeginEnchant is refused.
  void Send() {
    store.BeginStart(9, 0);
    Take("fe e802 09000000 00000000");
    ASSERT_TRUE(store.BeginEnchant(0));
  }
  MultiEnchantStore store;
};

TEST_F(MultiEnchant, RequestsAreTheseBytes) {
  using R = MultiEnchantRequests;
  const std::vector<std::int32_t> ids{7, 8};
  EXPECT_EQ(Hex(R::Start(9)), Wire("d0 2c02 09000000"));
  EXPECT_EQ(Hex(R::Check(ids)), Wire("d0 3002 02000000 07000000 08000000"));
  EXPECT_EQ(Hex(R::Enchant(ids)), Wire("d0 3102 00 02000000 07000000 08000000"));
  // An empty list and a zero id are refused with different exception types.
  EXPECT_THROW(R::Check({}), ArgumentError);
  EXPECT_THROW(R::Check(std::vector<std::int32_t>{7, 0}), RangeError);
}

TEST_F(MultiEnchant, TakesOnlyTheAnswerThatItWaitsFor) {
  ASSERT_TRUE(store.BeginStart(9, 0));
  // The first answer names scroll 8 instead of 9, and the next two belong to a check and an
  // enchant that were not begun. All three are taken without effect.
  Take("fe e802 08000000 00000000");
  Take("fe e902 00000000");
  Take("fe ea02 00");
  EXPECT_TRUE(store.Pending() == MultiEnchantPending::Start && !store.CheckOk() && !store.LastResult());
  // A non-zero status refuses the start and blocks the enchant, yet a check may still be begun.
  Take("fe e802 09000000 01000000");
  EXPECT_TRUE(store.StartRefused() && !store.BeginEnchant(0));
  ASSERT_TRUE(store.BeginCheck(0));
  Take("fe e902 01000000");
  EXPECT_EQ(store.CheckOk(), false);
  Send();
  store.Observe(10);
  Take("fe ea02 00");
  EXPECT_FALSE(store.LastResult()->ok);
  EXPECT_EQ(store.Notice(), "Заточка не выполнена: предметы или свитки изменились.");
}

TEST_F(MultiEnchant, TellsWhoWasDestroyedByWhatRemains) {
  const std::string reward = "b2050000 0c000000", kept = "07000000 00000000 08000000 05000000";
  // The packet lists success 6 at level 4, then failures 7 and 8, then the rewards. The number of
  // rewards decides the destroyed flags: none marks neither failure, one marks item 7 only, and
  // two mark both.
  const struct {
    std::string rewards;
    bool first, second;
  } cases[] = {
      {"00000000", false, false}, {"01000000" + reward, true, false}, {"02000000" + reward + reward, true, true}};
  for (const auto& one : cases) {
    Send();
    Take("fe ea02 01 01000000 06000000 04000000 02000000" + kept + one.rewards + "00000000");
    const MultiEnchantResult& result = *store.LastResult();
    EXPECT_EQ(result.successes, (std::vector<MultiEnchantItem>{{6, 4}}));
    EXPECT_EQ(result.failures, (std::vector<MultiEnchantItem>{{7, 0, one.first}, {8, 5, one.second}}));
  }
}

TEST_F(MultiEnchant, RefusesWhatCannotBeAndSurvivesDamage) {
  // A batch must be pending, because a result that nobody waits for is not examined in the same
  // way.
  Send();
  // The last three expected texts are not rule messages: two packets are accepted and one is not
  // for this store. In the e502 packet a first number of 0 makes the extra byte an error, while 1
  // makes it part of the packet.
  const std::pair<std::string, const char*> cases[] = {
      {"fe ea02 01 01000000 00000000 04000000", "Invalid mass enchant identity"},
      {"fe ea02 01 01000000 07000000 ffffffff", "Invalid mass enchant level"},
      {"fe ea02 01 00000000 00000000 00000000 01000000 01000000 ffffffff 00000000", "Invalid mass enchant reward"},
      {"fe ea02 01 00000000 00000000 00000000", "Truncated packet"},
      {"fe e502 00000000 00", "Unexpected trailing bytes"},
      {"fe e502 01000000 00", "taken"},
      {"fe e602 00", "taken"},
      {"fe eb02 00", "not its own"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(store, hex), rule) << hex;
  ExpectSurvivesDamage(store, {FromHex("fe ea02 01 01000000 06000000 04000000 00000000 00000000 00000000 00000000")});
}

}  // namespace
}  // namespace orvessa
