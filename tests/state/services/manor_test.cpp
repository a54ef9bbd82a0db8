/*
 * Covers the manor's seed and crop trade: reading its lists, trading from a row, changing the
 * settings for the next period, and the request bytes. The trade packets bring no confirmation of
 * their own, so a trade is confirmed when the bag given to Observe holds the expected amount.
 * Settings are confirmed when a later table shows the wanted values. A confirmed or expired trade
 * marks the list stale, and a fresh list is needed before the next one.
 */
#include <gtest/gtest.h>

#include "protocol/wire_writer.h"
#include "state/manor/manor_requests.h"
#include "support/hex.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using support::FromHex;

// Level 10, then two reward items, 9001 and 9005, each after a byte of 01. Many rows below share
// this piece.
const std::string Rewards = " 0a000000 01 29230000 01 2d230000 ", Manor = " 01000000 ";

// Writes a 64-bit number as hex with blanks around it, so that it can be joined to the other
// pieces.
std::string Long(int value) { return " " + Hex(WireWriter().Q(value).Bytes()) + " "; }
// 500 seeds of item 9019 at 4 each, for a purse of 1000.
const std::string SeedShop = "e9" + Long(1000) + "00000000" + Manor + "0100  00 3b230000 3b230000 ff" + Long(500) +
                             "05 00 0000" + Long(0) + "0000 ffffffff f1d8ffff 01" + Long(4),
                  CropSale = "fe 2c00" + Manor + "02000000  15000000 2c230000" + Rewards + Manor + Long(100) +
                             Long(12) + "02" + Long(30) + "16000000 2b230000" + Rewards + "ffffffff" + Long(0) +
                             Long(0) + "00" + Long(5),
                  Crops = "fe 2400 01" + Manor + "00000000 01000000 2c230000" + Long(90) + Long(100) + Long(12) + "01" +
                          Rewards,
                  Unapproved = "fe 2400 00" + Manor + "00000000",
                  Seeds =
                      "fe 2300 00" + Manor + "00000000 01000000 3b230000" + Long(90) + Long(100) + Long(4) + Rewards,
                  Defaults = "fe 2500 00 01000000 2c230000 0a000000 04000000 0c000000 01 29230000 01 2d230000",
                  Manors = "fe 2200 02000000 01000000 02000000",
                  Destinations = "fe 7900 2c230000 01000000" + Manor + Long(9) + Long(12) + "01";

// Shows crop 9004 with a price range of 6 to 36 and crop 9003 with 4 to 27; the arguments fill
// only the next period of 9004. The reward becomes one byte by putting a 0 before it, so it must
// be a single digit.
std::string CropTable(int nextAmount, int nextPrice, int nextReward) {
  return "fe 2b00" + Manor + "02000000  2c230000" + Rewards + "d0070000 0c000000 06000000 24000000" + Long(100) +
         Long(12) + "01" + Long(nextAmount) + Long(nextPrice) + Concat('0', nextReward) + "2b230000" + Rewards +
         "d0070000 09000000 04000000 1b000000" + Long(0) + Long(0) + "00" + Long(0) + Long(0) + "00";
}

struct ManorPackets : testing::Test {
  void Take(const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex))) << hex; }
  // Keys the bag by object id, so two stacks of one item stay separate entries.
  static ItemMap Holding(std::initializer_list<InventoryItem> items) {
    ItemMap map;
    for (const InventoryItem& item : items) map.Set(item.objectId, std::make_shared<const InventoryItem>(item));
    return map;
  }
  ManorStore store;
};

TEST_F(ManorPackets, ReadsEachList) {
  Take(SeedShop);
  EXPECT_EQ(store.Rows()[0], (ManorRow{.itemId = 9019, .manorId = 1, .amount = 500, .price = 4}));
  Take(CropSale);
  EXPECT_EQ(store.Rows()[0], (ManorRow{.itemId = 9004,
                                       .objectId = 21,
                                       .manorId = 1,
                                       .level = 10,
                                       .reward = 2,
                                       .reward1 = 9001,
                                       .reward2 = 9005,
                                       .amount = 100,
                                       .price = 12,
                                       .owned = 30}));
  Take(Crops);
  EXPECT_TRUE(store.HideButtons());
  EXPECT_EQ(store.Rows()[0].startAmount, 100);
  // This crop packet ends before its row count, which means that the next period is not available.
  // The seed packet cut at the same place is an error.
  Take(Unapproved);
  EXPECT_TRUE(store.NextPeriodUnavailable() && store.Rows().empty());
  EXPECT_THROW(store.Apply(FromHex("fe 2300 00" + Manor + "00000000")), DataError);
  Take(Defaults);
  EXPECT_EQ(store.Rows()[0].seedReferencePrice, 4);
  Take(Manors);
  Take(Destinations);
  EXPECT_TRUE(store.Manors().size() == 2 && store.CropDestinations()[0].amount == 9 && store.DetailCropId() == 9004);
  Take(CropTable(5, 12, 1));
  // The table carries the maximum itself: 24000000 is 36.
  EXPECT_EQ(store.Settings()[0].maximumPrice, 36);
}

TEST_F(ManorPackets, ATradeIsConfirmedByTheBagAndMakesTheListStale) {
  Take(SeedShop);
  // The row must be the store's own element. An equal copy is refused, so callers have to pass a
  // reference into Rows().
  const ManorRow copy = store.Rows()[0];
  EXPECT_FALSE(store.BeginTrade(copy, 1, 0, 0));
  EXPECT_FALSE(store.BeginTrade(store.Rows()[0], 251, 0, 0));  // too expensive
  // Ten are bought with 5 already in the bag, so the trade is confirmed at 15.
  ASSERT_TRUE(store.BeginTrade(store.Rows()[0], 10, 5, 0));
  const ItemMap some = Holding({{.objectId = 1, .itemId = 9019, .count = 14}}),
                all = Holding(
                    {{.objectId = 1, .itemId = 9019, .count = 14}, {.objectId = 2, .itemId = 9019, .count = 1}});
  // 14 pieces are one short, and a missing bag proves nothing, so both leave the trade pending.
  store.Observe(&some, 1);
  store.Observe(nullptr, 1);
  EXPECT_TRUE(store.Pending());
  // The amounts of all stacks of the item are added: 14 + 1 gives the expected 15.
  store.Observe(&all, 1);
  EXPECT_TRUE(!store.Pending() && store.TradeStale() && !store.BeginTrade(store.Rows()[0], 1, 15, 2));

  // A fresh list clears the stale mark and allows trading again.
  Take(CropSale);
  EXPECT_FALSE(store.BeginTrade(store.Rows()[1], 1, 5, 0));  // nobody buys it
  // A sale is confirmed by the fall from 30 to 0, so here an empty bag is the proof and not a lack
  // of data.
  ASSERT_TRUE(store.BeginTrade(store.Rows()[0], 30, 30, 0));
  const ItemMap none;
  store.Observe(&none, 1);  // the whole stack has gone
  EXPECT_FALSE(store.Pending());

  Take(SeedShop);
  ASSERT_TRUE(store.BeginTrade(store.Rows()[0], 10, 0, 0));
  // The wait of 8 seconds includes its last moment: at 8 it is open, at 8.1 it has ended with a
  // notice.
  store.Observe(&none, 8);
  EXPECT_TRUE(store.Pending());
  store.Observe(&none, 8.1);
  EXPECT_TRUE(store.Notice().starts_with("Сервер пока не подтвердил изменение инвентаря"));
}

TEST_F(ManorPackets, ATableIsConfirmedByTheOneThatIsShownNext) {
  // The second entry has amount 0 but price 7, while the tables show price 0 for 9003. The last
  // table still confirms the request, so the price of a row without an amount is not compared.
  const std::vector<ManorSettingValue> wanted{{9004, 300, 20, 2}, {9003, 0, 7, 0}};
  Take(CropTable(5, 12, 1));
  // A price of 37 is one above the maximum of 36. The next request is refused because it sets no
  // amount at all.
  EXPECT_FALSE(store.BeginSettings({{9004, 300, 37, 2}, {9003}}, 0));
  EXPECT_FALSE(store.BeginSettings({{9004}, {9003}}, 0));
  ASSERT_TRUE(store.BeginSettings(wanted, 0));
  // Amount and price match but the reward is 1 instead of 2, so the wait goes on with a notice.
  Take(CropTable(300, 20, 1));
  EXPECT_TRUE(store.Pending() && store.Notice().starts_with("Полученные настройки пока отличаются"));
  store.Observe(nullptr, 8.1);
  EXPECT_TRUE(!store.Pending() && store.TradeStale());
  Take(CropTable(300, 20, 2));  // the answer still counts after the time-out
  EXPECT_TRUE(store.Notice().starts_with("Полученные от NPC") && !store.TradeStale());
}

TEST_F(ManorPackets, RefusesWhatItDoesNotKnow) {
  // The first count, b104, is 1201 rows. The second packet gives a price of 1 to a crop that has
  // no manor, and the third names manor 1 twice.
  for (const std::string& bad :
       {"e9" + Long(0) + "00000000" + Manor + "b104",
        "fe 2c00" + Manor + "01000000 15000000 2c230000" + Rewards + "ffffffff" + Long(0) + Long(1) + "00" + Long(5),
        std::string("fe 2200 02000000 01000000 01000000")})
    EXPECT_THROW(store.Apply(FromHex(bad)), DataError) << bad;
  std::vector<Bytes> all;
  for (const std::string& hex :
       {SeedShop, CropSale, Crops, Unapproved, Seeds, Defaults, Manors, Destinations, CropTable(5, 12, 1)})
    all.push_back(FromHex(hex));
  ExpectSurvivesDamage(store, all);
}

TEST(ManorRequests, AreTheseBytes) {
  using R = ManorRequests;
  const ManorRow row{
      .itemId = 9004, .objectId = 21, .manorId = 1, .reward = 2, .amount = 100, .price = 12, .owned = 30};
  EXPECT_EQ(Hex(R::BuySeed(row, 3)), support::Wire("c5 01000000 01000000 2c230000" + Long(3)));
  EXPECT_EQ(Hex(R::SellCrop(row, 3)), support::Wire("d0 0200 01000000 15000000 2c230000 01000000" + Long(3)));
  // The row owns 30, so 31 cannot be sold.
  EXPECT_THROW(R::SellCrop(row, 31), ArgumentError);
  ManorRow dear = row;
  // The price is 715827882. Three cost 2147483646 and fit a signed 32-bit number; four would cost
  // 2863311528 and do not.
  dear.price = 2'147'483'647 / 3;
  EXPECT_TRUE(R::CanTrade(dear, 3) && !R::CanTrade(dear, 4));
  const std::vector<ManorSetting> table{
      {.item = {.itemId = 9004, .manorId = 1}, .limit = 10, .minimumPrice = 5, .maximumPrice = 20}};
  // The last argument selects crops, whose rows end in a reward byte. Seeds use another request
  // number and have no such byte.
  EXPECT_EQ(Hex(R::Settings(1, table, {{9004, 3, 6, 2}}, true)),
            support::Wire("d0 0400 01000000 01000000 2c230000" + Long(3) + Long(6) + "02"));
  EXPECT_EQ(Hex(R::Settings(1, table, {{9004, 3, 6, 0}}, false)),
            support::Wire("d0 0300 01000000 01000000 2c230000" + Long(3) + Long(6)));
  // Against a limit of 10 and prices from 5 to 20, these have an amount of 11, a price of 4, a
  // crop without a reward, a sole amount of 0 and an item outside the table.
  for (const ManorSettingValue& bad :
       {ManorSettingValue{9004, 11, 6, 2}, {9004, 3, 4, 2}, {9004, 3, 6, 0}, {9004, 0, 6, 2}, {9003, 3, 6, 2}})
    EXPECT_THROW(R::Settings(1, table, {bad}, true), ArgumentError);
}

}  // namespace
}  // namespace orvessa
