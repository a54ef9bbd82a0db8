/*
 * Tests a shop's try-on service, from the priced list through the request to the worn items that
 * the server shows. Quote and Affordable work from the current list, and BeginPreview fixes the
 * chosen items and opens an 8-second wait. A worn-items packet counts only during that wait and
 * only if it fits what was sent. A failed or closed preview uses the list up, so a new one is
 * needed.
 */
#include <gtest/gtest.h>

#include "state/try_on/try_on_requests.h"
#include "support/hex.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using support::FromHex;

// A sword for 40, boots for 30, and a coat that nobody can pay; the purse holds 100.
const std::string Sword = "8d230000 0000 8000000000000000 2800000000000000",
                  Boots = "f4230000 0100 0010000000000000 1e00000000000000",
                  Coat = "f1230000 0100 0004000000000000 0000008000000000";
const std::string List = "f5 c0130000 6400000000000000 1f000000 0300" + Sword + Boots + Coat;
constexpr int SwordId = 9101, BootsId = 9204, CoatId = 9201;

// Builds all 19 slots. The right-hand item is put in slots 7 and 14, feet are slot 12 and the
// bracelet is slot 17; the rest are empty.
std::string Worn(std::string rightHand, std::string feet = "00000000", std::string bracelet = "00000000") {
  const std::string none = "00000000";
  std::string hex = "f6 3b000000";
  for (int slot = 0; slot < 19; ++slot)
    hex += slot == 7 || slot == 14 ? rightHand : slot == 12 ? feet : slot == 17 ? bracelet : none;
  return hex;
}

struct TryOn : testing::Test {
  TryOn() { Take(List); }
  void Take(const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex))) << hex; }
  MerchantPreviewStore store;
  const std::vector<std::int32_t> both{SwordId, BootsId};
};

TEST_F(TryOn, AResultCountsOnlyForWhatWasSent) {
  EXPECT_EQ(store.Quote(both), 70);
  // The coat is too dear for a purse of 100, yet it still has a quote: being unable to pay is not
  // the same as a bad choice.
  EXPECT_TRUE(store.Affordable(both) && !store.Affordable(std::vector{CoatId}) && store.Quote(std::vector{CoatId}));
  // An empty choice, the same item twice and an item outside the list have no price.
  for (const std::vector<std::int32_t>& bad : {std::vector<std::int32_t>{}, {SwordId, SwordId}, {77}})
    EXPECT_FALSE(store.Quote(bad));
  EXPECT_EQ(Hex(MerchantPreviewRequests::Preview(store, both)),
            support::Wire("c7 00000000 1f000000 02000000 8d230000 f4230000"));
  // Nothing has been sent yet, so this answer leaves no result.
  Take(Worn("8d230000"));
  EXPECT_FALSE(store.LastResult());
  ASSERT_TRUE(store.BeginPreview(both, 0) && !store.BeginPreview(both, 0));
  // While a preview is pending, a request for other items than those sent is refused.
  EXPECT_THROW(MerchantPreviewRequests::Preview(store, std::vector{SwordId}), ArgumentError);
  // The coat was not among the items sent, so the wait continues.
  Take(Worn("f1230000"));
  EXPECT_TRUE(store.Pending());
  Take(Worn("8d230000", "f4230000"));
  EXPECT_FALSE(store.Pending());
  EXPECT_EQ(store.LastResult()->ItemAt(MerchantPreviewSlot::Feet), BootsId);
}

TEST_F(TryOn, AfterAFailureOnlyAFreshListServes) {
  // Three ways to fail: the time-out and two numbered server messages, each with its own notice.
  const std::pair<std::function<void()>, const char*> endings[] = {
      {[&] { store.Observe(8.1); }, "Сервер не подтвердил примерку. Откройте услугу"},
      {[&] { store.ServerMessage({1368}); }, "Эти предметы нельзя"},
      {[&] { store.ServerMessage({279}); }, "Недостаточно остры"}};
  for (const auto& [end, text] : endings) {
    Take(List);
    ASSERT_TRUE(store.BeginPreview(both, 0));
    store.Observe(8);
    EXPECT_TRUE(store.Pending());
    end();
    EXPECT_TRUE(store.Notice().starts_with(text)) << store.Notice();
    // The list no longer serves after a failure, so each round begins by taking it again.
    EXPECT_FALSE(store.Pending() || store.BeginPreview(both, 9));
  }
  Take(List);
  ASSERT_TRUE(store.BeginPreview(both, 0));
  // Closing keeps the wait alive. The answer shows only the sword although boots were sent too,
  // and it still counts.
  store.Close();
  Take(Worn("8d230000"));
  EXPECT_TRUE(store.LastResult() && !store.BeginPreview(both, 1));
}

TEST_F(TryOn, RefusesWhatItDoesNotKnow) {
  // Another number after the opcode belongs to a different kind of list, so the packet is left
  // alone without an error.
  EXPECT_FALSE(store.Apply(FromHex("f5 c1130000")));
  // The first list repeats the sword, the second announces two rows but has one, and the third has
  // shop number 4000000. The others fill the bracelet slot or start with 3c instead of 3b.
  for (const std::string& bad :
       {"f5 c0130000 6400000000000000 1f000000 0200" + Sword + Sword,
        "f5 c0130000 6400000000000000 1f000000 0200" + Sword, std::string("f5 c0130000 6400000000000000 00093d00 0000"),
        Worn("00000000", "00000000", "01000000"), std::string("f6 3c000000")})
    EXPECT_THROW(store.Apply(FromHex(bad)), DataError) << bad;
  // A preview is opened first so that the damaged answers reach a store that is waiting for one.
  store.BeginPreview(both, 0);
  ExpectSurvivesDamage(store, {FromHex(Worn("8d230000", "f4230000")), FromHex(List)});
}

}  // namespace
}  // namespace orvessa
