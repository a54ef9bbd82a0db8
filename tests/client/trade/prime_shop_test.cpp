/*
 * Buys and gives away products in the prime shop and checks the basket against the packets sent. A
 * basket goes out one line at a time, and the next line waits for the result of the one before.
 * The tests therefore mute the purchase request and hand in the results themselves. The fixture
 * opens the shop with money in hand and drops the opening traffic, so the packets listed later
 * belong to the test.
 */
#include "sandbox/packets/prime_shop_packets.h"
#include "support/client/window_rig.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

struct ItemShop : testing::Test {
  ItemShop() {
    rig.Command("give 57 100000");
    rig.Open(GameWindowKind::PrimeShop);
    rig.Sent();
  }
  std::int64_t Held(int itemId) const { return ServiceItemCount(rig.client.stores.inventorySkills, itemId); }
  WindowRig rig;
};

TEST_F(ItemShop, ABasketIsBoughtLineByLineAlsoWhileTheWindowIsClosed) {
  const std::int64_t potions = Held(1539);
  rig.Tap("#prime-add-4");
  rig.Tap("#prime-add-6");
  rig.Type("#prime-amount-4", "2");
  rig.Mute("d08a00");
  rig.Tap("#prime-shop-buy");
  rig.Tap("#window-close");
  // From here on the sandbox hears requests again. The first stays unheard and gets its result by
  // hand, which is what sends the second.
  rig.Mute("");
  rig.Receive(packets::PrimeShopResult(false, 1));
  // After the first three bytes come the product and the amount, low byte first: product 4 twice,
  // then product 6 once.
  EXPECT_THAT(rig.Sent("d08a00"), ElementsAre("d08a000400000002000000", "d08a000600000001000000"));
  EXPECT_EQ(Held(1539), potions) << "the sandbox has not heard the first";
  rig.Open(GameWindowKind::PrimeShop);
  EXPECT_FALSE(rig.Sees("#prime-deal-4") || rig.Sees("#prime-deal-6"));
}

TEST_F(ItemShop, AFailureKeepsWhatHasNotBeenBought) {
  rig.Mute("d08a00");
  for (const char* add : {"#prime-add-4", "#prime-add-6", "#prime-add-12"}) rig.Tap(add);
  rig.Tap("#prime-shop-buy");
  rig.Receive(packets::PrimeShopResult(true, 1));
  EXPECT_THAT(rig.Sent("d08a00"), SizeIs(1)) << "the answer to a gift is none to a purchase";
  rig.Receive(packets::PrimeShopResult(false, 1));
  rig.Receive(packets::PrimeShopResult(false, -4));
  EXPECT_TRUE(rig.Sees("Не хватает места в инвентаре или превышен вес. Куплено: "));
  EXPECT_TRUE(!rig.Sees("#prime-deal-4") && rig.Sees("#prime-deal-6") && rig.Sees("#prime-deal-12"));
  // This is the request for the second line, which then failed. The third is not tried, and both
  // stay in the basket.
  EXPECT_THAT(rig.Sent("d08a00"), SizeIs(1));
}

TEST_F(ItemShop, AGiftTakesTwoPressesAndAnyChangeDisarmsIt) {
  rig.Tap("#prime-add-10");
  rig.Tap("#prime-shop-gift");
  EXPECT_FALSE(rig.Enabled("#prime-shop-buy"));
  rig.Type("#prime-gift-receiver", "Эйра");
  rig.Tap("#prime-shop-buy");
  EXPECT_TRUE(rig.Sees("Подарок нельзя отменить"));
  rig.Tap("#prime-amount-10-more");
  // The changed amount has disarmed the gift, so this press only asks once more.
  rig.Tap("#prime-shop-buy");
  EXPECT_THAT(rig.Sent("d0b400"), IsEmpty());
  rig.Advance(1);  // to read what it asks
  rig.Tap("#prime-shop-buy");
  EXPECT_THAT(rig.Sent("d0b400"), SizeIs(1));
  EXPECT_TRUE(rig.Sees("Подарок отправлен на почту персонажу Эйра.") && !rig.Sees("#prime-gift-form"));
}

TEST_F(ItemShop, StepsBeginAnewFromWhatCannotBeBought) {
  rig.Tap("#prime-add-4");
  for (const char* typed : {"50", "100"}) rig.Type("#prime-amount-4", typed);
  EXPECT_FALSE(rig.Enabled("#prime-shop-buy"));
  // An amount that cannot be bought counts as 1, so one step more gives 2.
  rig.Tap("#prime-amount-4-more");
  EXPECT_EQ(rig.player.Get<TextField>("#prime-amount-4")->Value(), "2");
}

TEST_F(ItemShop, StarsFollowTheServer) {
  rig.Tap("#prime-star-4");
  rig.Tap("#prime-tab-100");
  EXPECT_TRUE(rig.Sees("#prime-product-4"));
  rig.Tap("#prime-star-4");
  // The list of favourites has to follow while it is on display.
  EXPECT_TRUE(rig.Sees("В избранном пусто"));
}

}  // namespace
}  // namespace orvessa
