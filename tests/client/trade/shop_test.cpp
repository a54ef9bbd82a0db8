/*
 * Plays trade windows on a client rig, covering the shop, the warehouse and trade between players,
 * with taps, typing, commands and packets fed in by hand. The tests look at both ends of a deal:
 * the words and buttons on the screen, and the bytes that leave the client, which Sent picks out
 * by the hex they begin with. The panel's store holds the lists received, and its cart holds what
 * was chosen from them. Mute leaves one kind of request unanswered, so that a test can give the
 * answer itself or let the time run out.
 */
#include "hud/actions/basic_actions.h"
#include "hud/hud_features.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/commerce_packets.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "support/client/damaged_resources.h"
#include "support/client/window_rig.h"
#include "trade/shop/commerce_panel.h"
#include "windows/shared/amounts.h"
#include "windows/shared/count_badge.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// Money and held items are read from the client's inventory store, not from the screen. Tests note
// them before a deal and compare afterwards, so they don't depend on what the player starts with.
struct Trade : testing::Test {
  Trade() { rig.Command("give 57 10000"); }
  std::int64_t Money() const { return Bag().Ostra(); }
  const InventorySkillsStore& Bag() const { return rig.client.stores.inventorySkills; }
  std::int64_t Held(int itemId) const { return ServiceItemCount(Bag(), itemId); }
  // Gives the object id of the first unequipped item of this kind, or 0 if there is none. The
  // lists of the player's own things name their buttons by object id, while the shop's goods are
  // named by item id, so a test must look the id up while the item is still in the bag.
  int ObjectOf(int itemId) const {
    for (const auto& [id, item] : *Bag().Items()) {
      if (item->itemId == itemId && !item->equipped) return id;
    }
    return 0;
  }
  std::string Button(std::string_view name, int itemId) const {
    return Concat("#commerce-", name, '-', ObjectOf(itemId));
  }

  WindowRig rig{{}, /*inhabitants=*/6};
  // Taken out of rig, so it has to be declared after it: members are initialised in the order of
  // their declaration.
  CommercePanel& panel = rig.windows.Get<CommercePanel>();
};

TEST_F(Trade, GoodsAreBoughtSoldAndBoughtBack) {
  const std::int64_t money = Money(), potions = Held(1539);
  rig.Visit("shop");
  rig.Tap("#commerce-add-1539");
  rig.Tap("#commerce-add-9110");
  rig.Tap("#commerce-add-9110");
  // Replaces the one potion that the tap has added, so 20 are bought and not 21.
  rig.Type("#commerce-amount-1539", "20");
  EXPECT_TRUE(rig.Sees("#commerce-deal-9110-1") && !rig.Sees("#commerce-amount-9110")) << "bought one by one";
  // Three rows: one for all twenty potions, and one for each of the two pieces of 9110.
  EXPECT_EQ(rig.player.Get<Label>("#commerce-selection-count")->Text().substr(0, 4), "3 / ");
  // The result is dropped on purpose: the check below is to see just what the next tap sends.
  rig.Sent();
  rig.Tap("#commerce-go");
  // Numbers are little-endian. After the opcode and one more number comes the row count 3, then an
  // item id and a 64-bit count for each row: 03060000 is 1539 with 14, which is 20, and 96230000
  // is 9110, written twice with a count of 1.
  EXPECT_THAT(rig.Sent("40"), ElementsAre(support::Wire("40 65000000 03000000 03060000 1400000000000000"
                                                        "96230000 0100000000000000 96230000 0100000000000000")));
  EXPECT_TRUE(rig.Sees("Покупка совершена") && panel.cart.IsEmpty());
  EXPECT_EQ(Held(1539), potions + 20);
  const std::int64_t spent = money - Money();
  EXPECT_GT(spent, 0);

  rig.Tap("#commerce-tab-sell");
  rig.Tap(Button("add", 9110));
  rig.Tap("#commerce-go");
  EXPECT_TRUE(rig.Sees("Продажа совершена"));
  const std::int64_t afterSale = Money();
  EXPECT_GT(afterSale, money - spent);
  rig.Tap("#commerce-tab-refund");
  rig.Tap("#commerce-add-0");
  rig.Tap("#commerce-go");
  EXPECT_TRUE(rig.Sees("Предметы возвращены"));
  // Buying back costs exactly what the sale brought, so the money is again what it was after the
  // purchase.
  EXPECT_EQ(Money(), money - spent);
  rig.Tap("#window-close");
  EXPECT_THAT(rig.Sent("d07400"), SizeIs(1));
}

TEST_F(Trade, AnIndexOfTheListBeforeBuysNothingBack) {
  // Lists made here differ in the item id alone. The object id, count, price and refund index 0
  // are the same, so an index chosen in one list also exists in the next but means another item.
  const auto sold = [](int itemId) {
    return packets::MerchantSellLists(
        0, {}, {{.item = {.objectId = 70, .itemId = itemId, .count = 1}, .price = 5, .refundIndex = 0}}, false);
  };
  rig.Visit("shop");
  rig.Receive(sold(9001));
  rig.Tap("#commerce-tab-refund");
  rig.Tap("#commerce-add-0");
  // The second list goes straight into the store, right before Submit. The cart still has index 0,
  // chosen when it meant 9001, and now it means 9110; sending it would buy back a thing the player
  // didn't choose.
  ASSERT_TRUE(rig.Enabled("#commerce-go") && panel.store.Apply(sold(9110)));
  panel.Submit().Detach();
  rig.Settle();
  EXPECT_THAT(rig.Sent("d07300"), IsEmpty());
}

TEST_F(Trade, AnAmountIsTypedWithoutARebuildAndALackOfMoneyForbidsBuying) {
  rig.Visit("shop");
  rig.Tap("#commerce-add-1539");
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
  // Counted after the row has entered the cart, so that the comparison below covers just the
  // typing. A rebuild for each typed character would be needless work on the field that is being
  // edited.
  const int rebuilds = rig.features.uiPass.RebuildCount();
  rig.Type("#commerce-amount-1539", "90000");
  EXPECT_TRUE(rig.Sees("Не хватает") && !rig.Enabled("#commerce-go"));
  rig.Type("#commerce-amount-1539", "2");
  EXPECT_TRUE(!rig.Sees("Не хватает") && rig.Enabled("#commerce-go"));
  // Zero is no valid amount: the cart keeps the 2 typed before, and buying is forbidden until the
  // field and the cart agree again.
  rig.Type("#commerce-amount-1539", "0");
  EXPECT_TRUE(panel.cart.Chosen(1539) == 2 && !rig.Enabled("#commerce-go")) << "or it would buy what the field hides";
  EXPECT_EQ(rig.features.uiPass.RebuildCount(), rebuilds);
  // Counts on from the 2 that the cart has kept, not from the 0 in the field, and so makes the
  // amount valid again.
  rig.Tap("#commerce-amount-1539-more");
  EXPECT_TRUE(panel.cart.Chosen(1539) == 3 && rig.Enabled("#commerce-go"));
}

TEST_F(Trade, TheGoodsKeepTheirPlaceAlsoInAnotherShop) {
  PricedItems goods;
  for (int i = 0; i < 40; ++i) goods.push_back({.item = {.itemId = 9001 + i, .count = -1, .type = 5}, .price = 1});
  // Looked up anew at each call and not held, since the window is closed between the rounds.
  const auto list = [this] { return rig.player.Get<ListView>("#commerce-goods")->Scroller(); };
  // The first round finds the list at the top and scrolls it to 600; the second opens the window
  // again and must find it at 600. Forty goods make the list long enough for that.
  for (const float place : {0, 600}) {
    rig.Receive(packets::MerchantBuyList(100, 1, 0, goods));
    EXPECT_EQ(list()->Scroll().y, place);
    list()->ScrollTo({0, 600});
    rig.Settle();
    rig.Tap("#window-close");
  }
}

TEST_F(Trade, AnotherTabEmptiesTheCart) {
  rig.Visit("shop");
  rig.Tap("#commerce-add-1539");
  rig.Tap("#commerce-tab-sell");
  // The cart is filled again on this tab, so the check at the end is about the way back to buying
  // and not just about the first change of tab.
  rig.Tap(Button("add", 9001));
  rig.Tap("#commerce-tab-buy");
  EXPECT_TRUE(panel.cart.IsEmpty() && rig.Sees("Выберите предметы слева"));
}

TEST_F(Trade, WhatIsWhollyInTheDealIsHidden) {
  PricedItems things;
  for (int id = 1; id < 3; ++id)
    things.push_back({.item = {.objectId = id, .itemId = 9000 + id, .count = 5, .type = 5}, .price = 1});
  rig.Visit("shop");
  rig.Tap("#commerce-tab-sell");
  rig.Receive(packets::MerchantSellLists(1, things, {}, false));
  for (const char* id : {"1", "2"}) {
    rig.Tap(Concat("#commerce-add-", id));
    // All 5 pieces are now in the deal, so there is nothing left to add and the button goes.
    rig.Type(Concat("#commerce-amount-", id), "5");
    EXPECT_FALSE(rig.Sees(Concat("#commerce-add-", id)));
  }
  EXPECT_TRUE(rig.Sees("Все предметы в сделке"));
  // With 4 of 5 in the deal one piece is left over, so this thing comes back into the list while
  // the other stays hidden.
  rig.Type("#commerce-amount-2", "4");
  EXPECT_TRUE(rig.Sees("#commerce-add-2") && !rig.Sees("#commerce-add-1") && !rig.Sees("Все предметы в сделке"));
}

TEST_F(Trade, ASumBeyondAllNumbersForbidsBuyingAndDoesNotReadZero) {
  // The price is 2^40, and times 2147483647 that is nearly 2^71, far beyond the 64-bit limit of
  // 2^63 - 1. The player is given the largest possible amount of money below, so that the size of
  // the sum is tested and not a lack of money.
  PricedItems goods{{.item = {.itemId = 9001, .count = -1, .type = 5}, .price = std::int64_t{1} << 40}};
  rig.Receive(packets::MerchantBuyList(std::numeric_limits<std::int64_t>::max(), 1, 0, goods));
  rig.Tap("#commerce-add-9001");
  rig.Type("#commerce-amount-9001", "2147483647");
  EXPECT_TRUE(rig.Sees("Сумма превышает допустимый размер") && !rig.Enabled("#commerce-go"));
  // A sum that doesn't fit is told by a special value, so it can't be mistaken for a wrapped
  // number or for a free purchase.
  EXPECT_EQ(panel.cart.Total(), CommerceCart::Beyond);
}

TEST_F(Trade, RefusalsAndSilenceEndOrKeepTheWait) {
  rig.Mute("40");
  // The flag tells whether the message ends the wait for the purchase. Both are system messages,
  // so the panel has to go by their number: 279 is taken as the answer, 9010 is not.
  const std::pair<Bytes, bool> answers[] = {{packets::SystemMessage({279}), true},
                                            {packets::SystemMessage({9010}), false}};
  for (const auto& [answer, ends] : answers) {
    rig.Visit("shop");
    rig.Tap("#commerce-add-9001");
    rig.Tap("#commerce-go");
    rig.Receive(answer);
    EXPECT_NE(panel.Awaiting(), ends) << Hex(answer);
  }
  rig.Visit("shop");
  rig.Tap("#commerce-add-9001");
  rig.Sent();
  rig.Tap("#commerce-go");
  // Longer than the panel waits before it says that no answer has come. The button stays off and
  // the request is not repeated, since an answer may still arrive and a second request could buy
  // the goods twice.
  rig.Advance(16);
  EXPECT_TRUE(rig.Sees("Ответ пока не получен") && !rig.Enabled("#commerce-go"));
  EXPECT_THAT(rig.Sent("40"), SizeIs(1));
}

TEST_F(Trade, TwoTapsOnGoodsAddThemAndOneShowsTheirCard) {
  // Taps the text of the row and not its add button, because the row itself tells one tap from
  // two.
  const auto tap = [this] { rig.player.Tap(rig.player.Get("#commerce-item-1539")->Find(".commerce-item-text")); };
  rig.Visit("shop");
  tap();
  tap();
  rig.Settle();
  EXPECT_EQ(panel.cart.Chosen(1539), 1);
  rig.Tap("#commerce-go");
  ASSERT_TRUE(rig.Sees("Покупка совершена"));
  for (const char* amount : {"1", "4"}) {
    tap();
    // Time has to pass without a second tap before this counts as a single one and the card opens.
    rig.player.Wait(0.4);
    ASSERT_TRUE(rig.Sees("#card-amount"));
    rig.Type("#card-amount", amount);
    rig.Tap("#card-add");
  }
  // The card adds to what is chosen: 1 and then 4 make 5. The piece bought before is no longer in
  // the cart.
  EXPECT_EQ(panel.cart.Chosen(1539), 5);
}

TEST_F(Trade, ThingsAreStoredAndFetched) {
  rig.Command("give 9002 7");
  const std::int64_t held = Held(9002), money = Money();
  rig.Visit("deposit");
  rig.Tap(Button("add", 9002));
  rig.Tap("#commerce-go");
  EXPECT_FALSE(rig.windows.IsOpen());
  // One tap on the add button has put the whole stack into the deal, unlike the shop's goods,
  // where a tap adds one.
  EXPECT_EQ(Held(9002), 0);
  // Storing costs 30 for this single line.
  EXPECT_EQ(Money(), money - 30);
  rig.Visit("withdraw");
  EXPECT_TRUE(rig.Sees("1 / 100"));
  // The class is enough to find the button, as just one of the 100 cells is taken.
  rig.Tap(".commerce-add");
  rig.Tap("#commerce-go");
  EXPECT_EQ(Held(9002), held);
}

TEST_F(Trade, TheWarehouseRefusesAThingThatIsNamedTwice) {
  rig.Command("give 9002 7");
  const std::int64_t held = Held(9002), money = Money();
  const auto send = [&](int request, std::int32_t thing) {
    // Written by hand and sent past the cart: two rows, both with the same object id and a count
    // of 7. Taken row by row, a stack of 7 would count as 14.
    const Bytes twice = packets::Begin(request).D(2).D(thing).Q(7).D(thing).Q(7).Bytes();
    rig.client.session->SendWorld(twice).Detach();
    rig.Settle();
  };
  send(CommerceRequest::Deposit, ObjectOf(9002));
  // The request is refused as a whole: not even its first row is stored, and no fee is taken.
  EXPECT_TRUE(Held(9002) == held && Money() == money);
  // A proper deposit, so that the second request has a stored thing to name twice.
  rig.Visit("deposit");
  rig.Tap(Button("add", 9002));
  rig.Tap("#commerce-go");
  rig.Visit("withdraw");
  send(CommerceRequest::Withdraw, panel.store.Available()->front().objectId);
  EXPECT_EQ(Held(9002), 0);
}

TEST_F(Trade, AFullWarehouseTakesNoOtherLine) {
  const auto item = [](int id) { return InventoryItem{.objectId = id, .itemId = 9000 + id, .count = 2, .type = 5}; };
  rig.Receive(packets::InventoryLimits(80, 2, 0, 0));
  for (const int type : {1, 2}) {
    // Fills the warehouse up to one free cell. For type 1 the limit is the 2 from the packet
    // above, so 1 thing is stored; for type 2 it is the clan warehouse's constant.
    const int stored = (type == 2 ? CommercePanel::ClanWarehouseLimit : 2) - 1;
    std::vector<InventoryItem> things;
    for (int i = 0; i < stored; ++i) things.push_back(item(500 + i));
    rig.Receive(packets::WarehouseStart(false, type, 0, 0, stored));
    rig.Receive(packets::WarehouseList(false, type, 0, things));
    // The lists before this one tell what is stored already; this pair brings the two things that
    // can be put in.
    rig.Receive(packets::WarehouseStart(true, type, 1000, 0, 2));
    rig.Receive(packets::WarehouseList(true, type, 0, {item(71), item(72)}));
    panel.SelectQuantity(71, 1);
    // Thing 71 has claimed the last free cell, so 72 is refused with a notice and doesn't enter
    // the cart.
    panel.SelectQuantity(72, 1);
    EXPECT_TRUE(panel.notice == "На складе нет свободных ячеек" && panel.cart.Chosen(72) == 0);
    // More of a thing that is already in the cart needs no further cell, so this passes and clears
    // the notice.
    panel.SelectQuantity(71, 2);
    EXPECT_TRUE(panel.notice.empty() && panel.cart.Chosen(71) == 2);
  }
}

TEST_F(Trade, APlayerGivesAndGetsWhatBothHaveConfirmed) {
  rig.Command("give 9003 5");
  const std::int64_t had = Held(9003), herring = Held(9002);
  rig.features.panel->slot.openPlayerTrade().Detach();
  rig.Settle();
  rig.Tap(".commerce-invite");
  // Gives the other player time to accept; the trade window has to be there before anything can be
  // offered.
  rig.Advance(1.5);
  ASSERT_EQ(panel.store.Kind(), CommerceKind::Trade);
  const std::string cell = Concat("#trade-inventory-", ObjectOf(9003));
  rig.Tap(cell);
  rig.Type(Concat("#commerce-amount-", ObjectOf(9003)), "0");
  EXPECT_FALSE(rig.Enabled("#commerce-trade-add"));
  rig.Type(Concat("#commerce-amount-", ObjectOf(9003)), "3");
  rig.Tap("#commerce-trade-add");
  EXPECT_FALSE(rig.Enabled(cell)) << "it is in the trade";
  rig.Tap("#commerce-confirm");
  rig.Advance(1.5);
  EXPECT_TRUE(rig.Sees("Сервер подтвердил завершение обмена") && rig.Sees("Обмен завершён"));
  EXPECT_EQ(Held(9003), had - 3);
  // The other player has put 3 pieces of 9002 into the trade, and they arrive together with the
  // loss of the 3 given.
  EXPECT_EQ(Held(9002), herring + 3);
}

TEST_F(Trade, WhatATradeHasRefusedCanBeOfferedAgain) {
  rig.Command("invite-trade Торвин");
  rig.Tap("#trade-invitation-accept");
  EXPECT_THAT(rig.Sent("55"), ElementsAre("5501000000"));
  rig.Advance(1);
  // Offers get no answer from the server from here on, so the refusals received by hand are what
  // ends each wait.
  rig.Mute("1b");
  const int object = ObjectOf(9001);
  for (const Bytes& refusal : {packets::ActionFailed(), packets::SystemMessage({794})}) {
    panel.Offer(object, 1).Detach();
    rig.Settle();
    // An offer on its way locks the trade. If a refusal didn't undo that, the player could neither
    // offer the thing again nor change anything else.
    EXPECT_FALSE(panel.CanEdit());
    rig.Receive(refusal);
    EXPECT_TRUE(panel.CanEdit() && !panel.TradeItemLocked(object));
  }
  EXPECT_TRUE(rig.Sees(".commerce-trade-error"));
  rig.Tap("#commerce-cancel");
  EXPECT_THAT(rig.Sent("1c"), ElementsAre("1c00000000"));
  EXPECT_FALSE(rig.windows.IsOpen());
}

TEST_F(Trade, AnInvitationInVainLocksNoLaterTrade) {
  // No invitation is answered in this test, so each stays open until its time or its window ends.
  rig.Mute("1a");
  const auto open = [this] {
    panel.OpenTrade().Detach();
    rig.Settle();
    EXPECT_TRUE(rig.Enabled(".commerce-invite"));
    rig.Tap(".commerce-invite");
    EXPECT_TRUE(panel.notice == "Запрос обмена отправлен" && !rig.Enabled(".commerce-invite"));
  };
  open();
  rig.Advance(16);
  // Silence doesn't free the button in the same window; it takes a newly opened trade to invite
  // again.
  EXPECT_TRUE(rig.Sees("Ответ пока не получен.") && !rig.Enabled(".commerce-invite"));
  rig.Tap("#window-close");
  open();
  rig.Open(GameWindowKind::PrimeShop);
  // The second invitation's time runs out while another window is shown. That must not lock the
  // trade opened next.
  rig.Advance(16);
  open();
}

TEST_F(Trade, TellsHowItHasEndedAndGivesBackTheWindowBeforeIt) {
  rig.Open(GameWindowKind::Chat);
  for (const bool completed : {true, false}) {
    rig.Command("invite-trade Торвин");
    rig.Tap("#trade-invitation-accept");
    rig.Advance(1);
    ASSERT_TRUE(rig.Sees("#commerce-confirm"));
    // The number after the opcode tells the outcome: 1 for a completed trade, 0 for a cancelled
    // one.
    rig.Receive(completed ? "1c 01000000" : "1c 00000000");
    EXPECT_TRUE(rig.Sees(completed ? "Обмен завершён" : "Обмен отменён") && rig.Sees(".commerce-invite"));
    rig.Tap("#window-close");
    // Closing the trade leads back to the window that was open before the invitation, not to an
    // empty screen.
    EXPECT_EQ(rig.windows.Window(), GameWindowKind::Chat);
  }
}

TEST_F(Trade, OnlyAnInvitationToATradeEndsAShop) {
  rig.Visit("shop");
  rig.Tap("#commerce-add-9001");
  rig.Command("invite-party");
  rig.Tap("#party-invitation-reject");
  // Refusing a party leaves the shop open with its cart intact, whereas the invitation to a trade
  // below closes it even when refused.
  EXPECT_TRUE(rig.Sees("#commerce-deal-9001") && rig.Enabled("#commerce-go"));
  rig.Command("invite-trade Торвин");
  rig.Tap("#trade-invitation-reject");
  EXPECT_THAT(rig.Sent("55"), ElementsAre("5500000000"));
  EXPECT_FALSE(rig.windows.IsOpen());
}

TEST_F(Trade, AnInvitationIsRefusedByItsTime) {
  rig.Command("invite-trade Торвин");
  EXPECT_TRUE(rig.Sees("Хочет обменяться с вами") && rig.Sees("Торвин"));
  rig.Advance(16);
  // Nobody has tapped: the client itself sends the refusal, with 0 where an accepted invitation
  // has 1.
  EXPECT_THAT(rig.Sent("55"), ElementsAre("5500000000"));
  EXPECT_FALSE(rig.windows.IsOpen());
}

TEST_F(Trade, TheHudsActionInvitesItsTarget) {
  rig.features.hud->Actions().inviteTrade(panel.PlayersNearby().front()).Detach();
  EXPECT_THAT(rig.Sent("1a"), SizeIs(1));
  rig.Advance(1);
  EXPECT_TRUE(rig.Sees("#commerce-confirm"));
}

TEST(CommerceCart, HasNoMoreRowsThanARequestTakes) {
  // The lantern takes a row for each piece, the bread one row for any count. The limit is on rows,
  // so the two fill the request very differently.
  const InventoryItem lantern{.itemId = 9110, .count = -1, .bodyPart = 0x100},
      bread{.itemId = 9001, .count = -1, .type = 5};
  CommerceStore store;
  ASSERT_TRUE(
      store.Apply(packets::MerchantBuyList(0, 1, 0, {{.item = lantern, .price = 1}, {.item = bread, .price = 1}})));
  CommerceCart cart(store);
  cart.Follow();
  EXPECT_THROW(cart.Select(9110, 1401), ArgumentError);
  cart.Select(9110, 1399);
  // The largest 32-bit count still makes one row: 1399 + 1 is exactly the 1400 allowed. One more
  // lantern would make 1401, which is refused below.
  cart.Select(9001, 2147483647);
  EXPECT_THAT(cart.Request(), SizeIs(1400));
  EXPECT_THROW(cart.Select(9110, 1400), ArgumentError);
}

TEST(TradeFallback, WithoutItsSheetAWindowStillSells) {
  // Has to stand before the rig, so that the sheet is already damaged when the client loads it.
  const DamagedResources damaged{"MobileInterface/Commerce.css"};
  WindowRig rig;
  rig.expectsErrors = true;
  rig.Visit("shop");
  // Fixed places on the screen, which hold for the layout without the sheet. A change to the
  // window's basic layout can move them.
  constexpr Vec2 FirstRow{300, 215}, BottomButton{640, 615};
  for (const Vec2& place : {FirstRow, BottomButton, BottomButton}) {  // a potion, into the cart, look it over
    rig.player.Tap(place);
    rig.Settle();
  }
  // Looking the deal over sends nothing yet; the purchase takes one more tap on the same button.
  EXPECT_THAT(rig.Sent("40"), IsEmpty());
  rig.player.Tap(BottomButton);
  EXPECT_THAT(rig.Sent("40"), ElementsAre(support::Wire("40 65000000 01000000 03060000 0100000000000000")));
  EXPECT_TRUE(rig.windows.IsOpen());
}

TEST(TradeCountBadge, IsShort) {
  // Up to 9999 the count is written out, then with up to three significant digits. The unit is
  // chosen before rounding, so 999999 becomes 1000K and not 1M. From 10^12 on one digit and the
  // exponent remain, which keeps even the largest 64-bit number to four characters.
  const std::pair<std::int64_t, const char*> cases[] = {
      {9999, "9999"},          {10000, "10K"},
      {12345, "12.3K"},        {999999, "1000K"},
      {1500000, "1.5M"},       {999999999999, "1000B"},
      {1000000000000, "1E12"}, {std::numeric_limits<std::int64_t>::max(), "9E18"}};
  for (const auto& [count, badge] : cases) EXPECT_EQ(TradeCountBadge(count), badge);
}

}  // namespace
}  // namespace orvessa
