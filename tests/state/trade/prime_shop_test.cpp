/*
 * Checks the prime shop's requests byte by byte and the store that holds its product lists,
 * balance and purchase results. List and Product compose a catalogue packet from its parts. The
 * store also watches fe3900 messages for one exact text, which raises its open revision; with
 * another text Apply returns false.
 */
#include "state/prime_shop/prime_shop_requests.h"
#include "state/social/refusal.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

// A product: fifty potions for 1900, with 10 % off, from level 20 on.
std::string Product(std::string id, std::string items = "01 03060000 32000000 01000000 01000000") {
  return id + "02 00 6c070000 01 00000000 00000000 00000000 0000000000 07000000 00000000 0a 14 50" +
         std::string(32, '0') + items;
}
std::string List(std::string type, std::string count, std::string products) {
  return "fed800 e803000000000000 0000000000000000" + type + count + products;
}
const std::string Catalog = List("00", "01000000", Product("05000000")),
                  Favorites = List("02", "02000000", Product("05000000") + Product("06000000"));

// 44 zero bytes stand before the text.
std::string OpenMarker(std::string text) { return "fe3900" + std::string(88, '0') + "'" + text + "'"; }

TEST(PrimeShopRequests, AreTheseBytes) {
  using R = PrimeShopRequests;
  // Gift trims the blanks around the recipient, and adding and removing a favourite have separate
  // opcodes.
  const std::pair<Bytes, std::string> cases[] = {
      {R::Points(), "d08700"},
      {R::List(PrimeShopList::Favorites), "d08800 02000000"},
      {R::Info(5), "d08900 05000000"},
      {R::Buy(5, 99), "d08a00 05000000 63000000"},
      {R::Recent(), "d08b00"},
      {R::Gift(5, 1, " Эйра ", "Т", ""), "d0b400 05000000 01000000 'Эйра' 'Т' ''"},
      {R::Favorite(5, true), "d0d000 05000000"},
      {R::Favorite(5, false), "d0d100 05000000"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), Wire(hex));
  // 99 is the most one purchase takes.
  EXPECT_THROW(R::Buy(5, 100), RangeError);
  // A recipient of blanks is empty once trimmed; 25 letters are too many.
  for (const std::string& nobody : {std::string("  "), std::string(25, 'a')})
    EXPECT_THROW(R::Gift(5, 1, nobody, "", ""), ArgumentError);
  EXPECT_THROW(R::Gift(5, 1, "a", std::string(129, 'a'), ""), ArgumentError);
}

TEST(PrimeShop, KeepsItsListsAndCountsAnswers) {
  PrimeShopStore shop;
  for (const std::string& hex : {Catalog, Favorites}) ASSERT_TRUE(shop.Apply(FromHex(hex)));
  const PrimeShopProduct& potions = shop.List(PrimeShopList::Catalog).at(0);
  EXPECT_EQ(std::tuple(potions.id, potions.category, potions.price, potions.panel, potions.stock),
            std::tuple(5, 2, 1900, 1, 7));
  EXPECT_EQ(std::tuple(potions.salePercent, potions.minLevel, potions.maxLevel, potions.itemId, potions.count),
            std::tuple(10, 20, 80, 1539, 50));
  // Product 6 came with the favourites alone, yet Find sees it.
  EXPECT_TRUE(shop.IsFavorite(6) && shop.Find(6) && !shop.Received(PrimeShopList::Recent) && shop.Ostra() == 1000);
  // e7ffffff is -25: results are signed.
  ASSERT_TRUE(shop.Apply(FromHex("feda00 e7ffffff")));
  EXPECT_TRUE(shop.LastResult() == -25 && !shop.LastResultGift());
  ASSERT_TRUE(shop.Apply(FromHex("fe1b01 01000000")) && shop.LastResultGift());
  shop.Reset();
  // Reset forgets the products but not the count of results, so whoever compares revisions does
  // not see it jump back.
  EXPECT_TRUE(shop.ResultRevision() == 2 && !shop.Find(5));
}

TEST(PrimeShop, OnlyTheExactMarkerOpensIt) {
  PrimeShopStore shop;
  const std::string marker(PrimeShopStore::OpenMarker);
  // Spelled out rather than taken from OpenMarker, so that a change of the constant shows up here.
  EXPECT_TRUE(shop.Apply(FromHex(OpenMarker("__TAVRIN_CASHSHOP_OPEN_V1__"))));
  std::string other = marker;
  other[5] = 'x';
  for (const std::string& text : {marker + "!", other}) EXPECT_FALSE(shop.Apply(FromHex(OpenMarker(text))));
  EXPECT_EQ(shop.OpenRevision(), 1);
}

TEST(PrimeShop, RefusesWhatCannotBeAndSurvivesDamage) {
  PrimeShopStore shop;
  EXPECT_EQ(RefusalOf(shop, List("03", "00000000", "")), "Prime shop list type");
  // Nine items are announced and none follow.
  EXPECT_EQ(RefusalOf(shop, List("00", "01000000", Product("05000000", "09"))), "Prime shop items");
  ExpectSurvivesDamage(shop, {FromHex(Catalog), FromHex(Favorites), FromHex("feda00 01000000"),
                              FromHex("fed900 0000000000000000 00000000" + std::string(48, '0'))});
}

}  // namespace
}  // namespace orvessa
