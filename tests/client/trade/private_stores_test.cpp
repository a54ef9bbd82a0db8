/*
 * Trades at the stores of others and keeps an own one, checking money, items, texts and packets.
 * The sandbox's market provides the keepers: the tests target one by name, open the store through
 * the combat interaction and trade in the window. The own store starts from a HUD action, is set
 * up in the same window and then opened, changed or closed. The fixture reads money and items from
 * the client's stores, so what the window claims is checked against what has arrived.
 */
#include "trade/private_stores/private_stores_window.h"

#include "controls/control_features.h"
#include "hud/actions/basic_actions.h"
#include "hud/hud_features.h"
#include "sandbox/packets/character_packets.h"
#include "sandbox/packets/message_packets.h"
#include "support/client/window_rig.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

constexpr int Herring = 9002, Tessar = 91663;

struct PrivateStores : testing::Test {
  PrivateStores() { rig.Command("market"); }

  // Opens a store as a player does: the first tap chooses its keeper, the second shows his goods.
  void Visit(std::string_view keeper) {
    // The interaction below works on an id, so the keeper has to become the target first.
    rig.Command(Concat("target ", keeper));
    const int id = rig.client.stores.TargetId();
    rig.features.controls->combat.privateStoreInteraction(id).Detach();
    rig.Advance(2);
  }
  void OpenAction(int id) {
    rig.features.hud->Actions().openPrivateStore(id).Detach();
    rig.Settle();
  }
  std::int64_t Money() const { return rig.client.stores.inventorySkills.Ostra(); }
  std::int64_t Count(int itemId) const { return ServiceItemCount(rig.client.stores.inventorySkills, itemId); }

  WindowRig rig;
};

TEST_F(PrivateStores, GoodsAndMoneyChangeHands) {
  const std::int64_t money = Money(), herrings = Count(Herring);
  Visit("Зорян");
  EXPECT_TRUE(rig.Sees("Личная лавка - Зорян") && rig.Sees("Дары моря и леса"));
  EXPECT_FALSE(rig.Enabled("#private-store-trade"));
  rig.Tap("#private-store-pick-1");
  // One more than the 40 on offer, to meet the upper limit.
  rig.Type("#private-store-amount-1", "41");
  EXPECT_TRUE(rig.Sees("Введите количество от 1 до 40"));
  rig.Type("#private-store-amount-1", "12");
  // 12 of 40 leave 28, and at 10 each they cost 120.
  EXPECT_TRUE(rig.Sees("В сделке: 12 · Осталось: 28") && rig.Sees("× 12 · 120 остр"));
  rig.Tap("#private-store-trade");
  EXPECT_TRUE(rig.Sees("Покупка завершена.") && rig.Sees("Доступно: 28") && rig.Sees("Выберите товар слева"));
  EXPECT_EQ(Money(), money - 120);
  EXPECT_EQ(Count(Herring), herrings + 12);

  Visit("Велена");
  rig.Tap("#private-store-pick-1");
  rig.Tap("#private-store-trade");
  EXPECT_TRUE(rig.Sees("Продажа завершена."));
  // One herring goes to this buyer for 9, which is why the count below is 11 above the start and
  // not 12.
  EXPECT_EQ(Money(), money - 120 + 9);
  EXPECT_EQ(Count(Herring), herrings + 11);

  rig.Command("give 57 5000");
  Visit("Ратмир");
  EXPECT_TRUE(rig.Sees("Лавка продаёт всё одним пакетом.") && !rig.Sees("Отмена"));
  rig.Tap("#private-store-trade");
  EXPECT_TRUE(rig.Sees("Покупка завершена. В лавке больше ничего нет."));
  // The 5000 were handed out for this purchase, and the whole package costs 800.
  EXPECT_EQ(Money(), money - 120 + 9 + 5000 - 800);
  // A window that nothing happens in must not allocate memory.
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
}

TEST_F(PrivateStores, ASoldOutStoreIsFilledAgainInEnglishToo) {
  L::Publish("en", nullptr);
  rig.Command("market");  // its keepers now have English names
  rig.Command("give 57 5000");
  Visit("Ратмир");
  // Looks the keeper up each time, so that it sees his present state.
  const auto isOpen = [&] { return rig.client.stores.world.Find(rig.client.stores.TargetId())->HasPrivateStore(); };
  EXPECT_TRUE(isOpen());
  rig.Tap("#private-store-trade");
  EXPECT_FALSE(isOpen());
  rig.Advance(21);
  EXPECT_TRUE(isOpen());
  // The language is shared by the whole program, so it has to be put back for the tests that
  // follow.
  L::Publish({}, nullptr);
}

TEST_F(PrivateStores, TheOwnStoreOpensFindsACustomerAndCloses) {
  const std::int64_t money = Money();
  OpenAction(PrivateStoresWindow::SellAction);
  rig.Tap(Concat("#private-store-tab-", 0));
  rig.Type("#private-store-search", "сел");
  EXPECT_TRUE(rig.Sees("#private-store-goods") && !rig.Sees("Ничего не найдено"));
  rig.Type("#private-store-search", "ъ");
  EXPECT_TRUE(rig.Sees("Ничего не найдено"));
  rig.Type("#private-store-search", "");

  const PrivateStoreRows& rows = *rig.windows.Get<PrivateStoresWindow>().store.Available();
  // Relies on the player having herring, because the result is used without a check. The slot is
  // part of the names of the row's elements.
  const int slot = std::ranges::find(rows, Herring, [](const PrivateStoreRow& row) { return row.item.itemId; })->slot;
  rig.Tap(Concat("#private-store-pick-", slot));
  rig.Type(Concat("#private-store-amount-", slot), "4");
  // Clears the price, since without one the store cannot be opened.
  rig.Type(Concat("#private-store-price-", slot), "");
  EXPECT_TRUE(rig.Sees("Укажите цену за штуку") && !rig.Enabled("#private-store-open"));
  rig.Type(Concat("#private-store-price-", slot), "25");
  rig.Type("#private-store-sign", "Сельдь");
  rig.Sent();
  rig.Tap("#private-store-open");
  EXPECT_THAT(rig.Sent(), ElementsAre(StartsWith("97"), StartsWith("3100000000")));
  EXPECT_TRUE(rig.Sees("Ваша лавка открыта") && rig.Sees("Продажа · «Сельдь»"));

  // Changing a store closes it first, and lists what it has offered.
  rig.Tap("#private-store-change");
  EXPECT_THAT(rig.Sent(), ElementsAre("96", StartsWith("56")));
  // The set-up comes back with the offer as it was: 4 at 25 each make 100.
  EXPECT_TRUE(rig.Sees("× 4 · 100 остр"));
  rig.Tap("#private-store-open");
  // Long enough for the sandbox's customer to buy everything, after which the store closes by
  // itself.
  rig.Advance(10);
  EXPECT_EQ(Money(), money + 100);
  EXPECT_TRUE(rig.Sees("Что откроем?") && rig.Sees("Всё продано, лавка закрыта"));
  EXPECT_FALSE(rig.Sees("Сервер подтвердил открытие лавки."));
}

TEST_F(PrivateStores, AllGoodsShowTheirAmountAfterASearch) {
  for (int item = 9003; item < 9009; ++item) rig.Command(Concat("give ", item, " 20"));
  OpenAction(PrivateStoresWindow::SellAction);
  // Searching and then clearing the search fills the rows anew, and each has to show its amount
  // again.
  rig.Type("#private-store-search", "р");
  rig.Type("#private-store-search", "");
  const auto amounts = rig.player.Get("#private-store-goods")->FindAll<Label>(".commerce-item-count");
  // Without enough rows the loop below would prove nothing.
  EXPECT_GT(amounts.size(), 4u);
  for (const Ref<Label>& amount : amounts) EXPECT_THAT(amount->Text(), StartsWith("× "));
}

TEST_F(PrivateStores, EachNewListBeginsTheSetUpAgain) {
  OpenAction(PrivateStoresWindow::SellAction);
  rig.Tap("#private-store-pick-1");
  rig.Type("#private-store-sign", "Сельдь");
  rig.Tap("#private-store-tab-1");
  EXPECT_FALSE(rig.Sees("Добавьте предметы слева")) << "a package is set up in the same list";
  // Going to another kind of store and back brings a new list, and with it an empty set-up and an
  // empty sign.
  rig.Tap("#private-store-tab-2");
  rig.Tap("#private-store-tab-0");
  EXPECT_TRUE(rig.Sees("Добавьте предметы слева"));
  EXPECT_EQ(rig.player.Get<TextField>("#private-store-sign")->Value(), "");
}

TEST_F(PrivateStores, TheOwnStoreClosesAfterALookAtOneOfTheOtherKind) {
  // Opens the own store directly, past the window, which has to learn of it from the server.
  rig.client.session->SendWorld(support::FromHex("31 00000000 00000000")).Detach();
  Visit("Велена");
  rig.Tap("#window-close");
  rig.Open(GameWindowKind::PrivateStores);
  rig.Sent();
  rig.Tap("#private-store-quit");
  // The window last showed a store that buys, while the own one sells. Closing has to go by the
  // own kind: 96 ends a sale, whereas 9c ends a purchase.
  EXPECT_THAT(rig.Sent(), ElementsAre("96"));
}

TEST_F(PrivateStores, WhoKeepsAStoreIsToldToCloseItBeforeHeFightsOrRides) {
  rig.client.session->SendWorld(support::FromHex("31 00000000 00000000")).Detach();
  rig.Command("mobs 1");
  rig.Command("target Серый волк");
  CombatInteraction& combat = rig.features.controls->combat;
  // The clock moves inside the condition, because the wait depends on game time going on.
  rig.Until([&] { return rig.clock.Advance(0.05), combat.CanAttack(); });  // the wolf's figure has to be there
  combat.Attack();
  rig.Settle();
  EXPECT_TRUE(rig.Sees("Сначала закройте лавку"));
  rig.Visit("mounts");
  EXPECT_FALSE(rig.client.stores.world.Player()->Mounted());
}

TEST_F(PrivateStores, WhatNoShopHasAPriceForNeedsOne) {
  rig.Command(Concat("give ", Tessar, " 5"));
  OpenAction(PrivateStoresWindow::SellAction);
  const PrivateStoreRows& rows = *rig.windows.Get<PrivateStoresWindow>().store.Available();
  const int slot = std::ranges::find(rows, Tessar, [](const PrivateStoreRow& row) { return row.item.itemId; })->slot;
  rig.Tap(Concat("#private-store-pick-", slot));
  // No price is filled in for this item, so the store stays shut until the player types one.
  EXPECT_TRUE(rig.Sees("Укажите цену за штуку") && !rig.Enabled("#private-store-open"));
  // Zero is a price too; only an empty field is refused.
  rig.Type(Concat("#private-store-price-", slot), "0");
  EXPECT_TRUE(rig.Enabled("#private-store-open")) << "a gift";
}

TEST_F(PrivateStores, APackageCanBeScrolledWhileItsPurchaseCompletes) {
  rig.Command("give 57 5000");
  Visit("Ратмир");
  rig.Mute("83");
  rig.Tap("#private-store-trade");
  const Ref<ListView> lines = rig.player.Get<ListView>("#private-store-lines");
  // Handed to the windows directly, so that the purchase ends before the next frame. The list is
  // then bound again while it still has the rows of the old package.
  rig.windows.Apply({packets::SystemMessage({559})});
  EXPECT_NO_THROW(lines->Rebind());
  rig.Settle();
  EXPECT_TRUE(rig.Sees("Покупка завершена."));
}

TEST_F(PrivateStores, ClosingTheWindowLeavesTheSetUpButNotAnOpenStore) {
  OpenAction(PrivateStoresWindow::BuyAction);
  rig.Sent();
  rig.Tap("#window-close");
  EXPECT_THAT(rig.Sent(), ElementsAre("9c"));
  // 11 is not the number of a store action, and the error has to reach the caller.
  EXPECT_THROW(OpenAction(11), RangeError);
  rig.Mute("56");
  OpenAction(PrivateStoresWindow::SellAction);
  // The second call comes while the first still waits for its list, and must not send another
  // request.
  OpenAction(PrivateStoresWindow::SellAction);
  EXPECT_THAT(rig.Sent("56"), ElementsAre(testing::_)) << "one at a time";
  rig.Advance(12.1);
  EXPECT_TRUE(rig.Sees("Ответ не подтверждён") && rig.Sees("Что откроем?"));
  EXPECT_THAT(rig.Sent("56"), IsEmpty()) << "and never again by itself";
}

}  // namespace
}  // namespace orvessa
