/*
 * Checks two directions of traffic: the requests as exact bytes, and the store that turns server
 * packets into readable fields. Packets are written as hex with numbers low byte first, put
 * together by small helpers, and given to the store of a fixture. The long reading test feeds one
 * store in order, so a row may rely on what earlier rows left behind. The tests after it pin the
 * refusal messages, and how paged lists, purchases, collections and a reset change the state and
 * its revisions.
 */
#include <gmock/gmock.h>

#include "state/sidebar/sidebar_requests.h"
#include "state/sidebar/sidebar_store.h"
#include "state/social/refusal.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// The argument counts bytes, and a byte is two hex digits: Zeros(4) gives eight digits, one 32-bit
// zero. Runs of numbers are therefore written as products, such as Zeros(14 * 4) for fourteen of
// them.
std::string Zeros(int bytes) { return std::string(2 * bytes, '0'); }

// Twelve pieces of item 9001.
const std::string Item =
    "2d000000 0000 29230000 29230000 00 0c00000000000000 05 00 0000 0000000000000000 0000 00000000 "
    "00 00000000 01 0000";
// A product for 15 coins of item 57, enchanted by 2.
std::string Product(std::string id) {
  // The price is laid out by column, with five places in each: 32-bit ids, then 64-bit amounts,
  // then 16-bit enchantments. Only the first place is filled, and Zeros(16), Zeros(32) and
  // Zeros(8) pad the other four. So 39000000 (57), 0f (15) and 0200 (2) lie far apart, yet must be
  // read as one cost. The 03000000 behind them is the number remaining.
  return id + "29230000 39000000" + Zeros(16) + "0f00000000000000" + Zeros(32) + "0200" + Zeros(8) +
         "03000000 3c000000 ffffffff 0100 a0860100" + Zeros(16);
}
// The two bytes of pages are the number of this page and the number of pages, so "0102" is the
// first of two. The 01000000 is the count of products on the page, so a page built here holds a
// single one. The type is one byte in hex: "64" is shop 100.
std::string ShopPage(std::string pages, std::string id, std::string type = "03") {
  return "fe5202" + type + pages + "01000000" + Product(id);
}
// Slot 1 holds an item 9001 +3, which is blessed.
const std::string Registered = "01 29230000 03 01 00 02000000";
// The favorites are a 32-bit count and that many 16-bit ids: "01000000 0900" lists collection 9,
// "00000000" lists none. The collection is the one that owns the registered item. The list behind
// the favorites names collection 7 as claimed, whatever collection is passed. The id is the
// category, one byte, and 0500 is its total.
std::string Category(std::string id, std::string favorites, std::string collection = "0700") {
  return "fe8f02 01000000 01000000" + Registered + collection + favorites + "01000000 0700" + id + "0500";
}
// A text is a 16-bit length in characters and then its 16-bit units, so a bare 0000 is an empty
// text. Hero takes 6 + 2 + 40 + 4 = 52 bytes, which matters for the record size that the packet of
// heroes states.
const std::string Ab = "0200 41006200", Hero = Ab + "0000" + Zeros(10 * 4) + "05000000";

// The fixture is built anew for each test, so a test starts from a store that has taken no packet.
// The checks for a shopRevision of 1 rely on that.
struct SidebarPackets : testing::Test {
  // ASSERT_TRUE leaves Take, not the test that called it, so the checks behind a failed Take still
  // run. The hex in the message tells which packet it was.
  void Take(const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex))) << hex; }
  SidebarStore store;
};

// A request starts with d0 and a 16-bit number, low byte first, and its arguments follow without
// padding. The id 258 is 0x0102 and goes out as 0201, so swapped bytes would show.
TEST(SidebarRequests, AreTheseBytes) {
  using R = SidebarRequests;
  // Some rows sit on a limit whose other side is refused in the next test: 1'000'000 pieces
  // (40420f00) pass and 1'000'001 do not, and likewise lock 4 against 5 and draw 100 against 101.
  // CraftExtract is given 9 before 3 but writes 3 first, as ids go out in ascending order, with
  // four bytes for an id and eight for an amount. CollectionFavorite writes its flag before the
  // id, the reverse of its parameters.
  const std::pair<Bytes, const char*> cases[] = {{R::ShopList(3), "d0620103"},
                                                 {R::ShopBuy(100, 7, 1'000'000),
                                                  "d063016407000000"
                                                  "40420f00"},
                                                 {R::Buffs(), "d0640105"},
                                                 {R::RankingInfo(), "d08201"},
                                                 {R::RankingHistory(), "d08301"},
                                                 {R::Rankers(4, 1, 2, 88),
                                                  "d08401"
                                                  "0401"
                                                  "02000000"
                                                  "58000000"},
                                                 {R::OlympiadMine(), "d09401"},
                                                 {R::Olympiad(1, 0, true, 88, 3),
                                                  "d09501"
                                                  "010001"
                                                  "58000000"
                                                  "03000000"},
                                                 {R::Heroes(), "d09601"},
                                                 {R::CollectionOpen(), "d0db0100"},
                                                 {R::CollectionClose(), "d0dc0100"},
                                                 {R::CollectionList(7), "d0dd0107"},
                                                 {R::CollectionFavorite(258, true),
                                                  "d0de01"
                                                  "01"
                                                  "0201"},
                                                 {R::CollectionFavorites(), "d0df0100"},
                                                 {R::CollectionSummary(), "d0e00100"},
                                                 {R::CollectionRegister(258, 2, 9),
                                                  "d0e101"
                                                  "0201"
                                                  "02000000"
                                                  "09000000"},
                                                 {R::CollectionReward(258),
                                                  "d0e201"
                                                  "0201"},
                                                 {R::Missions(), "d01e010901"},
                                                 {R::MissionClaim(258),
                                                  "d02001"
                                                  "0201"},
                                                 {R::Subjugation(), "d0ef01"},
                                                 {R::SubjugationRank(2), "d0f00102000000"},
                                                 {R::SubjugationRewards(2), "d0f10102000000"},
                                                 {R::SubjugationDraw(2, 100),
                                                  "d0f201"
                                                  "02000000"
                                                  "64000000"},
                                                 {R::CraftInfo(), "d09b01"},
                                                 {R::CraftLock(4), "d09c0104000000"},
                                                 {R::CraftRefresh(), "d09d01"},
                                                 {R::CraftMake(), "d09e01"},
                                                 {R::CraftExtract({{9, 1}, {3, 2}}),
                                                  "d09a01"
                                                  "02000000"
                                                  "03000000"
                                                  "0200000000000000"
                                                  "09000000"
                                                  "0100000000000000"},
                                                 {R::StoreSearch("Ab", 1, 4, 255, true),
                                                  "d01402"
                                                  "0200"
                                                  "41006200"
                                                  "01"
                                                  "04"
                                                  "ff"
                                                  "01"},
                                                 {R::StoreStatistics(), "d01502"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), hex);
}

// The builders check their arguments themselves and throw instead of returning bytes, so a caller
// has to be ready for ArgumentError.
TEST(SidebarRequests, CarryNothingThatTheServerDoesNotKnow) {
  using R = SidebarRequests;
  // A hundred and one entries with an amount of one each, so that their number is what the refusal
  // is about, not an amount of zero as in the row before.
  std::map<std::int32_t, std::int64_t> many;
  for (int id = 1; id <= 101; ++id) many[id] = 1;
  // The calls are wrapped in functions because they throw: made directly, they would throw while
  // the table is being built, outside EXPECT_THROW. The four store searches start from the same
  // arguments, "", 3, 255, 255, and change one of them each, so a row tests one limit.
  const std::function<Bytes()> refused[] = {[] { return R::ShopList(4); },
                                            [] { return R::ShopBuy(3, 1, 1'000'001); },
                                            [] { return R::SubjugationDraw(1, 101); },
                                            [] { return R::CraftLock(5); },
                                            [] { return R::CraftExtract({}); },
                                            [] { return R::CraftExtract({{1, 0}}); },
                                            [&] { return R::CraftExtract(many); },
                                            [] { return R::StoreSearch(std::string(65, 'a'), 3, 255, 255, false); },
                                            [] { return R::StoreSearch("", 2, 255, 255, false); },
                                            [] { return R::StoreSearch("", 3, 1, 255, false); },
                                            [] { return R::StoreSearch("", 3, 255, 4, false); }};
  for (const auto& build : refused) EXPECT_THROW(build(), ArgumentError);
}

TEST_F(SidebarPackets, ReadsEachPacketAndSurvivesItsDamage) {
  // The order of the rows matters. The purchase reply fe0702 needs product 7 from the page before
  // it. The purge row fea902 puts 6 and 7 over 3 and 4 but keeps the 5 that feaa02 brought, and
  // moves the reward keys from 4 to 7. Moving or dropping a row can therefore break a later check.
  const std::pair<std::string, std::function<bool(const SidebarStore&)>> packets[] = {
      {"fe3200 09000000" + Zeros(14), [](auto& s) { return s.pcCafePoints == 9; }},
      {"feb602 0900000000000000", [](auto& s) { return s.honorCoins == 9; }},
      {ShopPage("0101", "07000000"),
       [](auto& s) {
         const SidebarShopProduct& product = s.products.at(0);
         // The expected cost gathers the first place of the three columns: id 57, enchantment 2,
         // amount 15. The probability is a0860100, which is 100'000.
         return product.id == 7 && product.itemId == 9001 && product.costs[0] == SidebarReward{57, 0, 2, 15} &&
                product.remaining == 3 && product.probabilities[0] == 100'000 && s.shopType == 3;
       }},
      {"fe0702 00 03 07000000 01000000 01 29230000 05000000 02000000",
       [](auto& s) {
         // A result byte of 00 means success. The 01 in front of the reward becomes the second
         // field of SidebarReward, and 05 its count. The last number of the packet, 02000000, is
         // the new remaining, down from the 3 of the page.
         return s.lastSuccess && s.lastId == 7 && s.lastRewards.at(0) == SidebarReward{9001, 1, 0, 5} &&
                s.products[0].remaining == 2;
       }},
      {"fed402 0101 01000000" + Ab + "08000000 01 6400000000000000 010000000200000003000000" + Item,
       [](auto& s) {
         // The price is 64 in 64 bits, so 100. The position follows it as three 32-bit numbers,
         // and the item record with its 12 pieces comes last.
         const SidebarStoreOffer& offer = s.storeOffers.at(0);
         return offer.vendor == "Ab" && offer.vendorId == 8 && offer.type == 1 && offer.price == 100 &&
                offer.position == WorldPosition{1, 2, 3} && offer.item.itemId == 9001 && offer.item.count == 12;
       }},
      {"fed502 0101 01000000 29230000 00 03 6400000000000000 0200000000000000",
       [](auto& s) { return s.storeHistory.at(0) == SidebarStoreHistory{9001, 0, 3, 100, 2}; }},
      {"fed602 01000000 05000000" + Item + "01000000 0600000000000000" + Item,
       [](auto& s) { return s.mostTraded.at(0).value == 5 && s.highestPrices.at(0).value == 6; }},
      {"fe2f02 010000000200000003000000040000000500000006000000",
       [](auto& s) { return s.myRanks == std::vector{1, 2, 3, 4, 5, 6}; }},
      {"fe3002 01000000 01000000 02000000 0300000000000000",
       [](auto& s) { return s.rankingHistory.at(0) == SidebarRankHistory{1, 2, 3}; }},
      {"fe3102 04 01 02000000 58000000 01000000" + Ab + "0000" +
           "0100000002000000030000000400000005000000060000000700000008000000",
       [](auto& s) {
         // The eight numbers of the row run from 1 to 8, so two swapped fields would show. The
         // 0000 behind the name is the empty clan, and 58000000 in the header is class 88.
         const SidebarRanker& r = s.rankers.at(0);
         return s.rankGroup == 4 && s.rankScope == 1 && s.rankRace == 2 && s.rankClass == 88 && r.name == "Ab" &&
                r.clan.empty() && r.world == 1 && r.level == 2 && r.classId == 3 && r.race == 4 && r.rank == 5 &&
                r.previous == 6 && r.previousRace == 7 && r.previousClass == 8;
       }},
      {"fe4102" + Zeros(14 * 4) + "09000000" + Zeros(4), [](auto& s) { return s.myOlympiad.at(14) == 9; }},
      {"fe4202 01 00 01 58000000 02000000 03000000 04000000 01000000" + Ab + "0000" + "05000000" + Zeros(11 * 4) +
           "06000000",
       [](auto& s) {
         // Thirteen numbers follow the two texts: the rank 5 is the first, eleven zeros come
         // between, and the legend count 6 is the last.
         return s.olympiadCurrent && s.olympiadUsers == 3 && s.olympiadQualifying == 4 &&
                s.olympiadRankers.at(0).rank == 5 && s.olympiadRankers[0].legendCount == 6;
       }},
      {"fe4302 3600" + Hero + "01000000" + Hero, [](auto& s) { return s.heroes.at(0).clanLevel == 5; }},
      {Category("02", "01000000 0700"),
       [](auto& s) {
         // The packet and the struct differ in order: the blessed flag 01 comes right after the
         // enchantment 03 in the packet, but last in SidebarCollectionItem.
         return s.Collection(7)->items.at(0) == SidebarCollectionItem{1, 9001, 3, 0, 2, true} &&
                s.CollectionFavorite(7) && s.CollectionClaimed(7) && s.CollectionCategories().at(2).total == 5;
       }},
      {"fe9002 00", [](auto& s) { return s.collectionOpened; }},
      {"fe9102 00", [](auto& s) { return !s.collectionOpened; }},
      {"fe9202 02 01000000 0700 05000000 00000000", [](auto& s) { return s.CollectionPeriods().at(7) == 5; }},
      {"fe9302 00 0700", [](auto& s) { return !s.CollectionFavorite(7); }},
      {"fe9402 01000000 0800 06000000", [](auto& s) { return s.CollectionPeriods().size() == 2; }},
      {"fe9502 00000000", [](auto& s) { return s.CollectionPeriods().empty(); }},
      {"fe9602 0700 01 00 0c00 00 29230000 00 00 00 01000000",
       [](auto& s) { return s.Collection(7)->items.size() == 2 && s.Collection(7)->items[0].slot == 0; }},
      {"fe9702 0700 05000000", [](auto& s) { return s.CollectionPeriods().at(7) == 5; }},
      {"fe9802 0800 01", [](auto& s) { return s.CollectionClaimed(8); }},
      {"fe9902 0700 01000000 01000000",
       [](auto& s) {
         // Collection 7 got slot 1 and its claim from the category, then slot 0 from fe9602, which
         // sorts in front. Its period was emptied by fe9502 and set again by fe9702. This packet
         // takes away one of the two items, the claim and the period.
         return s.Collection(7)->items.size() == 1 && !s.CollectionClaimed(7) && s.CollectionPeriods().empty();
       }},
      {"fe9a02 02000000 0700 0800", [](auto& s) { return s.activeCollections == std::vector{7, 8}; }},
      {"fea901 010000000200000003000000 17 58000000 04000000 01000000 0201 01 01 05000000 06000000",
       [](auto& s) {
         // The bytes 0201 are mission 258. The 17 in the header is checked: the same header with
         // 16 is refused as unsupported. The next row then replaces the claimable count of 1 with
         // the 5 that its packet states.
         return s.missionDaySeconds == 1 && s.missionWeekSeconds == 2 && s.missionMonthSeconds == 3 &&
                s.claimableMissions == 1 && s.missions.at(0) == SidebarMission{258, MissionStatus::Ready, 5, 6, true};
       }},
      {"feaa01 00000000 05000000" + Zeros(40), [](auto& s) { return s.claimableMissions == 5; }},
      {"fe4502 02000000 03000000 01",
       [](auto& s) { return s.craftCharges == 2 && s.craftPoints == 3 && s.craftBonus; }},
      {"fe4602 00", [](auto& s) { return s.lastSuccess && s.lastRewards.empty(); }},
      {"fe4702 05000000 01 02000000 29230000 0300000000000000" + Zeros(4 * 17),
       [](auto& s) { return s.craftSlots.at(0) == SidebarCraftSlot{true, 2, 9001, 3}; }},
      {"fe4802 01", [](auto& s) { return !s.lastSuccess; }},
      {"fe4902 00", [](auto& s) { return s.lastSuccess; }},
      {"fe4a02 00 0f00 29230000 0300000000000000 04",
       [](auto& s) { return s.lastRewards.at(0) == SidebarReward{9001, 0, 4, 3}; }},
      {"feaa02 01000000 02000000 03000000 04000000 05000000",
       [](auto& s) { return s.purges.at(0) == SidebarPurge{2, 3, 4, 5}; }},
      {"feac02 02000000 04000000 01000000 c4090000",
       [](auto& s) { return s.purgeRewardKeys == 4 && s.purgeChances == std::vector{2500}; }},
      {"fea902 02000000 06000000 07000000 00000000",
       [](auto& s) { return s.purges[0] == SidebarPurge{2, 6, 7, 5} && s.purgeRewardKeys == 7 && s.activePurge; }},
      {"feab02 01000000 410062000000 03000000 01000000 02000000 08000000 09000000",
       [](auto& s) {
         // The name ends with a zero unit here, 4100 6200 0000, and has no length in front as Ab
         // does. The numbers 8 and 9 at the end are the player's own points and rank.
         return s.purgeRanks.at(0) == SidebarPurgeRank{"Ab", 3, 1} && s.purgeRankCategory == 2 &&
                s.purgePersonalPoints == 8 && s.purgePersonalRank == 9;
       }},
      {"fead02 01000000 29230000 03000000", [](auto& s) { return s.lastSuccess && s.lastRewards.at(0).count == 3; }}};
  std::vector<Bytes> valid;
  for (const auto& [hex, holds] : packets) {
    // The check comes after the packet and looks at the shared store, so it sees the sum of the
    // packets so far.
    Take(hex);
    EXPECT_TRUE(holds(store)) << hex;
    valid.push_back(FromHex(hex));
  }
  // The run with damaged packets gets an empty store of its own, not the one filled above, and the
  // valid packets in the order in which they were taken.
  ExpectSurvivesDamage(SidebarStore(), valid);
}

TEST_F(SidebarPackets, RefusesWhatBreaksARule) {
  // Stated sizes differ in what they count. The legend's size includes its own two bytes, 52 + 2 =
  // 54 or 3600, so 3500 is refused. The craft result includes them too, 2 + 4 + 8 + 1 = 15, so
  // 1000 (16) is refused. The collection item does not, 1 + 4 + 3 + 4 = 12 or 0c00, so 0d00 is
  // refused.
  const std::pair<std::string, const char*> cases[] = {
      {"", "Invalid sidebar packet"},
      {"625202", "not its own"},
      {"feffff", "not its own"},
      {ShopPage("0100", "07000000"), "Invalid sidebar page"},
      {ShopPage("0203", "07000000"), "Mixed shop pages"},
      {"fe4102" + Zeros(15 * 4) + "01000000", "Unsupported Olympiad recent matches"},
      {"fe4302 3500" + Hero + "00000000", "Invalid legend record size"},
      {Category("08", "00000000"), "Invalid collection snapshot"},
      {"fe9202 08 00000000 00000000", "Invalid collection category"},
      {"fe9602 0700 01 00 0d00 00 29230000 00 00 00 01000000", "Invalid collection item record"},
      {"fea901" + Zeros(12) + "16", "Unsupported mission list"},
      {"fea901" + Zeros(12) + "17" + Zeros(8) + "01000000 0100 04 00" + Zeros(8), "Invalid mission snapshot"},
      {"fe4702 04000000" + Zeros(4 * 17), "Five craft slots required"},
      {"fe4a02 00 1000" + Zeros(13), "Invalid craft result record"},
      {"feaa02 02000000 01000000" + Zeros(12) + "01000000" + Zeros(12), "Duplicate purge"},
      {"fe4502 ffffffff 00000000 00", "Negative sidebar value"},
      {"feb602 ffffffffffffffff", "Negative sidebar amount"},
      {"fe9802 0700 02", "Invalid sidebar flag"}};
  // The rows share a store that has no first page waiting, which is why page 2 of 3 counts as
  // mixed. Messages are compared in full, so rewording one in the store means changing it here.
  for (const auto& [hex, message] : cases) EXPECT_EQ(RefusalOf(store, hex), message) << hex;
}

// Pages are held back until the last one has come, so a reader sees the whole new list or the one
// before it.
TEST_F(SidebarPackets, APagedListIsWholeOrNotThere) {
  Take(ShopPage("0102", "07000000"));
  EXPECT_THAT(store.products, IsEmpty());
  // Page 2 of shop 100 cannot continue a list of shop 3. The refusal leaves the first page
  // waiting, as the right second page is still accepted after it.
  EXPECT_EQ(RefusalOf(store, ShopPage("0202", "08000000", "64")), "Mixed shop pages");
  Take(ShopPage("0202", "08000000"));
  EXPECT_THAT(store.products, SizeIs(2));
  // Two pages make one change: the revision counts finished lists, not packets.
  EXPECT_EQ(store.shopRevision, 1);

  Take(ShopPage("0103", "07000000"));
  // Page 3 skips page 2, and after that page 2 is refused as well, though it was the next one due.
  // A list broken in this way has to start again from its first page.
  for (const char* pages : {"0303", "0203"}) EXPECT_THROW(store.Apply(FromHex(ShopPage(pages, "08000000"))), DataError);
  Take(ShopPage("0102", "07000000"));
  // Product 7 is on both pages of the new list. The refusal must leave the finished list from
  // above in place, with its two products.
  EXPECT_EQ(RefusalOf(store, ShopPage("0202", "07000000")), "Duplicate shop product");
  EXPECT_THAT(store.products, SizeIs(2));
}

TEST_F(SidebarPackets, ARefusedPurchaseAndOneOfAnotherShopLeaveTheGoodsAlone) {
  Take(ShopPage("0101", "07000000"));
  // Product 7, no rewards and 1 remaining: if a reply did reach the goods, remaining would fall
  // from 3 to 1.
  const std::string rest = "07000000 00000000 01000000";
  // The first reply is for the right shop but has the result 01, a refusal. The second has the
  // result 00 but belongs to shop 100, while the goods are those of shop 3.
  for (const char* result : {"fe0702 01 03", "fe0702 00 64"}) {
    // Both replies are taken as valid packets. They differ from the purchase in the long test only
    // in leaving the goods and their revision as they were.
    Take(result + rest);
    EXPECT_EQ(store.products[0].remaining, 3);
    EXPECT_EQ(store.shopRevision, 1);
  }
}

TEST_F(SidebarPackets, AFavouriteLastsAsLongAsSomeCategoryListsIt) {
  Take(Category("02", "01000000 0900"));
  Take(Category("03", "01000000 0900", "0800"));
  // Category 2 drops collection 9 here, but category 3 still lists it, so it stays a favourite
  // until the next packet empties that list too.
  Take(Category("02", "00000000"));
  EXPECT_TRUE(store.CollectionFavorite(9) && store.CollectionClaimed(7));
  Take(Category("03", "00000000", "0800"));
  EXPECT_FALSE(store.CollectionFavorite(9));
}

TEST_F(SidebarPackets, ANewCategoryReplacesWhatWasRegisteredMeanwhile) {
  // This puts item 9002 (2a230000) into slot 1 of collection 7, the slot in which the category has
  // item 9001.
  const std::string registration = "fe9602 0700 01 00 0c00 01 2a230000 00 00 00 01000000";
  Take(registration);
  // A category brings the full state of its collections, so the single registration taken before
  // it gives way.
  Take(Category("02", "00000000"));
  EXPECT_EQ(store.Collection(7)->items.at(0).itemId, 9001);
  Take(registration);
  // The slot is the key: the second registration takes the place of item 9001 and is not added
  // beside it.
  EXPECT_THAT(store.Collection(7)->items, SizeIs(1));
  EXPECT_EQ(store.Collection(7)->items[0].itemId, 9002);
}

TEST_F(SidebarPackets, AResetForgetsAllButItsCounts) {
  Take(ShopPage("0101", "07000000"));
  Take("fe4602 00");
  const SidebarStore before = store;
  store.Reset();
  EXPECT_THAT(store.products, IsEmpty());
  // Revisions go on rising through a reset. If they started again from zero, a reader comparing
  // with the last number it saw could take new data for old. The storeRevision rises too, though
  // this test took no packet for it.
  EXPECT_GT(store.shopRevision, before.shopRevision);
  EXPECT_GT(store.craftRevision, before.craftRevision);
  EXPECT_GT(store.storeRevision, before.storeRevision);
}

}  // namespace
}  // namespace orvessa
