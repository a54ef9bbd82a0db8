/*
 * Drives the sidebar's windows, from the shop and the collections to the rankings and the store
 * search, against a server that answers like the real flow unless a test mutes it. Most actions go
 * from a press to a question, then to a request and an answer that changes the bag or the list. A
 * muted request is still sent and recorded, which lets a test stop halfway and then supply an
 * answer of its own or let time run out. Reading the sent packets empties their record.
 */
#include "activities/sidebar/sidebar.h"

#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// The first bytes of the sidebar's requests.
constexpr const char *Buy = "d06301", *List = "d06201", *Register = "d0e101", *Draw = "d0f201", *Extract = "d09a01";

// Every test starts with 100 coins, item 91663, and with 50000 of item 57 for the fees. The
// expected balances below are counted from that 100.
struct SidebarWindows : testing::Test {
  SidebarWindows() {
    rig.Command("give 91663 100");
    rig.Command("give 57 50000");
  }
  // Adds up all stacks of the coin and gives 0 when there is none.
  std::int64_t Coins() const {
    std::int64_t coins = 0;
    for (const auto& [id, item] : *rig.client.stores.inventorySkills.Items())
      coins += item->itemId == 91663 ? item->count : 0;
    return coins;
  }
  // Adds one each of products 11, 12 and 14. It does not empty the basket first, so a test that
  // calls it again has to clear the old one.
  void FillBasket() {
    rig.Open(GameWindowKind::TessarShop);
    rig.Tap("#sidebar-shop-tab-1");
    for (const char* product : {"#sidebar-product-11", "#sidebar-product-12", "#sidebar-product-14"}) rig.Tap(product);
  }
  WindowRig rig;
};

TEST_F(SidebarWindows, ABasketIsBoughtLineByLine) {
  FillBasket();
  rig.Type("#sidebar-amount-12", "3");
  rig.Tap("#sidebar-shop-buy");
  // Each line waits for the answer to the one before, so the three requests need some time to go
  // out.
  rig.Advance(1);
  EXPECT_THAT(rig.Sent(Buy),
              ElementsAre("d06301030b00000001000000", "d06301030c00000003000000", "d06301030e00000001000000"));
  // One of product 11 costs 3, three of product 12 cost 4 each and one of product 14 costs 6,
  // which leaves 79.
  EXPECT_EQ(Coins(), 100 - 3 - 3 * 4 - 6);
  rig.Until([&] { return rig.Sees("Выберите товар слева"); });
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
}

// Product 11 is bought, product 12 gets no answer and product 14 has to wait behind it. Whether
// the run then ends by a refusal or by silence, the two unbought lines stay in the basket.
TEST_F(SidebarWindows, WhatWasNotBoughtEndsTheRunAndSaysWhy) {
  const std::pair<std::function<void()>, const char*> endings[] = {
      {[&] { rig.Receive("fe0702 01 03 0c000000 00000000 00000000"); }, "Сервер отклонил действие"},
      {[&] { rig.Advance(10.5); }, "Операция могла выполниться"}};
  for (const auto& [end, text] : endings) {
    FillBasket();
    // The prefix reaches as far as the product, 0c for 12, so the purchase of product 11 is still
    // answered.
    rig.Mute("d06301030c");
    rig.Tap("#sidebar-shop-buy");
    rig.Advance(0.5);
    // The answer to another purchase settles nothing.
    rig.Receive("fe0702 00 03 0e000000 00000000 00000000");
    EXPECT_TRUE(rig.Sees("Покупка 2/3"));
    end();
    rig.Advance(1);
    EXPECT_TRUE(rig.Sees(text));
    EXPECT_TRUE(!rig.Sees("#sidebar-deal-11") && rig.Sees("#sidebar-deal-12") && rig.Sees("#sidebar-deal-14"));
    // Products 11 and 12 were requested. The run stopped before 14 could be.
    EXPECT_THAT(rig.Sent(Buy), SizeIs(2));
    // An empty prefix lifts the mute. The basket is cleared too, or the leftover lines would add
    // to the next round's.
    rig.Mute("");
    rig.Tap("#sidebar-shop-clear");
    rig.Tap("#window-close");
  }
}

TEST_F(SidebarWindows, ARunGoesOnWhenTheShopIsShownAgain) {
  FillBasket();
  rig.Mute(Buy);
  rig.Tap("#sidebar-shop-buy");
  const std::vector<std::string> order = rig.Sent(Buy);
  ASSERT_THAT(order, SizeIs(1));
  rig.Tap("#window-close");
  rig.Mute("");
  // Repeats the unanswered request past the window, so that its answer arrives while the shop is
  // closed.
  rig.client.session->SendWorld(support::FromHex(order.front())).Detach();
  // Drops the repeated request from the record, or it would count as one the window had sent.
  rig.Sent();
  rig.Advance(2);
  EXPECT_THAT(rig.Sent(Buy), IsEmpty());
  rig.Open(GameWindowKind::TessarShop);
  rig.Advance(2);
  // The answer for the first line was noted while the shop was closed, so only the other two lines
  // are left to send.
  EXPECT_THAT(rig.Sent(Buy), SizeIs(2));
}

TEST_F(SidebarWindows, EmptyingTheBasketEndsTheRun) {
  FillBasket();
  rig.Mute(Buy);
  rig.Tap("#sidebar-shop-buy");
  rig.Tap("#sidebar-shop-clear");
  // A success for product 11, 0b, arrives after the basket was emptied. It must not set off the
  // next line.
  rig.Receive("fe0702 00 03 0b000000 00000000 00000000");
  rig.Advance(1);
  EXPECT_THAT(rig.Sent(Buy), SizeIs(1));
  EXPECT_TRUE(rig.Sees("Выберите товар слева"));
}

TEST_F(SidebarWindows, ABasketKnowsItsLimitsAndItsPrice) {
  rig.Open(GameWindowKind::TessarShop);
  rig.Tap("#sidebar-shop-tab-1");
  rig.Tap("#sidebar-product-13");
  EXPECT_TRUE(rig.Enabled("#sidebar-shop-buy"));
  // Three are refused although two are accepted, and the price is not the reason: at 5 coins each
  // they would cost 15 of the 100.
  for (const char* amount : {"3", "0", "10001", ""}) {
    rig.Type("#sidebar-amount-13", amount);
    EXPECT_FALSE(rig.Enabled("#sidebar-shop-buy")) << amount;
  }
  rig.Type("#sidebar-amount-13", "2");
  EXPECT_TRUE(rig.Enabled("#sidebar-shop-buy"));
  rig.Tap("#sidebar-product-14");
  rig.Type("#sidebar-amount-14", "16");
  // Two of product 13 at 5 coins and sixteen of product 14 at 6 make 10 + 96 = 106, more than the
  // 100 in the bag.
  EXPECT_TRUE(rig.Sees("106 (100)") && !rig.Enabled("#sidebar-shop-buy"));
}

TEST_F(SidebarWindows, ALostListIsAskedForAgainEveryThreeSeconds) {
  rig.Mute(List);
  rig.Open(GameWindowKind::TessarShop);
  rig.Advance(9.5);
  // Still a single request after 9.5 seconds. The next one falls into the second that follows.
  EXPECT_THAT(rig.Sent(List), SizeIs(1));
  rig.Mute("");
  rig.Advance(1);
  EXPECT_THAT(rig.Sent(List), SizeIs(1));
  EXPECT_TRUE(rig.Enabled("#sidebar-shop-tab-1"));
}

TEST_F(SidebarWindows, AnAnswerToAnotherWindowLoadsNothing) {
  rig.Mute("d08401");
  rig.Open(GameWindowKind::Ranking);
  rig.Open(GameWindowKind::Subjugation);
  // While the ranking is unanswered, the second window does not send its own request. Once the
  // ranking's answer has come, it waits for the refresh button instead of loading by itself.
  EXPECT_THAT(rig.Sent("d0ef01"), IsEmpty());
  rig.Receive("fe3102 00 00 00000000 00000000 00000000");
  EXPECT_TRUE(rig.Sees("Нажмите «Обновить», чтобы загрузить"));
  rig.Tap("#sidebar-refresh");
  EXPECT_TRUE(rig.Sees("#sidebar-zone-1"));
}

TEST_F(SidebarWindows, ALostRegistrationLocksTheCollectionsUntilTheNextSignIn) {
  rig.Command("give 9001 20");
  rig.Open(GameWindowKind::Collections);
  rig.Tap("#collections-category-6");
  rig.Mute(Register);
  rig.Tap(".collections-register");
  rig.Tap("#sidebar-confirm-submit");
  EXPECT_THAT(rig.Sent(Register), SizeIs(1));
  // Past this wait nobody can tell whether the item was registered. A refresh does not settle it,
  // so registering and favourites both stay locked.
  rig.Advance(10.5);
  rig.Tap("#sidebar-refresh");
  EXPECT_TRUE(rig.Sees("Перезайдите на персонажа"));
  EXPECT_FALSE(rig.Enabled(".collections-register") || rig.Enabled("#collections-favorite"));
  rig.Disconnect();
  // Losing the session clears the lock, and the next sign-in starts without it.
  EXPECT_FALSE(rig.windows.Get<Sidebar>().collectionUncertain);
}

TEST_F(SidebarWindows, ACollectionIsFilledAndPaysOnce) {
  rig.Command("give 9001 10");
  rig.Command("give 9002 10");
  rig.Open(GameWindowKind::Collections);
  rig.Tap("#collections-category-6");
  // The collection has two slots, and each registration needs its own question and answer.
  for (int slot = 0; slot < 2; ++slot) {
    rig.Tap(".collections-register");
    rig.Tap("#sidebar-collection-61");  // is chosen already, so the question stays
    rig.Tap("#sidebar-confirm-submit");
  }
  EXPECT_TRUE(rig.Sees("Завершено"));
  rig.Tap("#collections-reward-claim");
  EXPECT_FALSE(rig.Enabled("#collections-reward-claim"));
  // The reward adds 5 coins to the first 100. The button is disabled after that, so it cannot be
  // paid twice.
  EXPECT_EQ(Coins(), 105);
  rig.Tap("#collections-favorite");
  // The collection was found under category 6 and now appears here as well, because it has become
  // a favourite.
  rig.Tap("#collections-category-8");
  EXPECT_TRUE(rig.Sees("#sidebar-collection-61"));
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
  rig.Sent();
  rig.Tap("#window-close");
  EXPECT_THAT(rig.Sent(), ElementsAre("d0dc0100"));
}

TEST_F(SidebarWindows, AQuestionIsStaleOnceTheBagHasChanged) {
  rig.Open(GameWindowKind::Subjugation);
  rig.Tap("#sidebar-zone-1");
  rig.Type("#sidebar-draws", "4");
  EXPECT_FALSE(rig.Enabled("#sidebar-draw"));  // there are only three keys
  rig.Type("#sidebar-draws", "2");
  rig.Tap("#sidebar-draw");
  EXPECT_TRUE(rig.Sees("Потратить 2 ключей и 1 000 остры?") && rig.Enabled("#sidebar-confirm-submit"));
  // Even one more of item 57 changes the bag the question was based on, so it has to be asked
  // again.
  rig.Command("give 57 1");
  EXPECT_TRUE(rig.Sees("Данные изменились") && !rig.Enabled("#sidebar-confirm-submit"));
  rig.Tap("#sidebar-draw");
  rig.Tap("#sidebar-confirm-submit");
  // After the prefix come zone 1 and 2 draws. Two of the three keys are spent, which leaves 1.
  EXPECT_THAT(rig.Sent(Draw), ElementsAre("d0f2010100000002000000"));
  EXPECT_TRUE(rig.Sees("Получено: ") && rig.Sees("Ключи: 1 "));
}

TEST_F(SidebarWindows, MaterialsBecomeChargesAndOneOfFiveItems) {
  rig.Command("give 9006 200");
  rig.Open(GameWindowKind::RandomCraft);
  rig.Tap("#sidebar-craft-tab-1");
  rig.Tap("#sidebar-material-9006");
  // Zero, one more than the 200 in the bag, and an empty field are refused.
  for (const char* amount : {"0", "201", ""}) {
    rig.Type("#sidebar-quantity", amount);
    EXPECT_FALSE(rig.Enabled("#sidebar-material-add")) << amount;
  }
  // 150 pieces at 60 points make 9000. Only 8000 fit, so the question names 8000 and the window
  // warns about the rest.
  rig.Type("#sidebar-quantity", "150");
  rig.Tap("#sidebar-material-add");
  EXPECT_TRUE(rig.Sees("Превышение максимума"));  // 9000 points for 8000
  rig.Tap("#sidebar-craft-extract");
  EXPECT_TRUE(rig.Sees("Получить 8 000 очков за 3 000 остры"));
  rig.Tap("#sidebar-confirm-submit");
  EXPECT_THAT(rig.Sent(Extract), SizeIs(1));
  EXPECT_TRUE(rig.Sees("Заряды: 10 / 10") && !rig.Sees("Будет переработано"));

  rig.Tap("#sidebar-craft-tab-0");
  // There are no variants to make yet; a refresh has to bring them first.
  EXPECT_FALSE(rig.Enabled("#sidebar-craft-make"));
  rig.Tap("#sidebar-craft-refresh");
  rig.Tap("#sidebar-confirm-submit");
  rig.Tap("#sidebar-craft-lock-0");
  rig.Tap("#sidebar-confirm-submit");
  // Slots are numbered from 0 in the identifiers and from 1 on the screen.
  EXPECT_TRUE(rig.Sees("Ячейка 1 · закреплена") && rig.Sees("15 × Тессар"));
  rig.Tap("#sidebar-craft-make");
  rig.Tap("#sidebar-confirm-submit");
  // Making an item uses the variants up, so the window asks for another refresh.
  EXPECT_TRUE(rig.Sees("Обновите список, чтобы получить варианты."));
}

TEST_F(SidebarWindows, AMissionIsPaidAndItsClockRuns) {
  EXPECT_TRUE(rig.Sees("#hud-toolbar"));
  EXPECT_EQ(rig.windows.Get<Sidebar>().store.claimableMissions, 2);
  rig.Open(GameWindowKind::DailyMissions);
  // 740e0000 is 3700 seconds, or 1 hour, 1 minute and 40 seconds. The seconds are cut off, and
  // after 60 more the display says 1 hour and 0 minutes. Two missions follow, 101 (6500) and 102
  // (6600).
  rig.Receive(
      "fea901 740e0000 00000000 00000000 17 00000000 00000000 02000000 6500 01 00 01000000 01000000"
      "6600 02 01 01000000 03000000");
  EXPECT_TRUE(rig.Sees("Сброс через 1 ч. 1 мин."));
  rig.Advance(60);
  EXPECT_TRUE(rig.Sees("Сброс через 1 ч. 0 мин."));
  rig.Tap("#sidebar-claim-101");
  // The mission pays 20 coins on top of the first 100.
  EXPECT_EQ(Coins(), 120);
  EXPECT_TRUE(rig.Sees("#sidebar-claim-101") && rig.Sees("Награда получена"));  // the next is not under the finger
  EXPECT_EQ(rig.windows.Get<Sidebar>().store.claimableMissions, 1);
  EXPECT_FALSE(rig.Sees("#sidebar-mission-104"));
  rig.Tap("#missions-show-locked");
  EXPECT_TRUE(rig.Sees("#sidebar-mission-104"));
}

TEST_F(SidebarWindows, ARankingIsSearchedByNamesOnly) {
  rig.Open(GameWindowKind::Ranking);
  rig.Tap("#sidebar-filters");
  const std::string name = rig.client.stores.world.Player()->name;
  EXPECT_TRUE(rig.Sees("#pager-next"));
  rig.Type("#sidebar-search", "0");
  rig.Tap("#sidebar-search-go");
  EXPECT_TRUE(rig.Sees("Список рейтинга пуст"));
  rig.Tap("#sidebar-search-clear");
  rig.Type("#sidebar-search", name);
  rig.Tap("#sidebar-search-go");
  EXPECT_FALSE(rig.Sees("#pager-next") || rig.Sees("Список рейтинга пуст"));
  // Both searches worked on the list already loaded. The only request is the one from opening the
  // window.
  EXPECT_THAT(rig.Sent("d08401"), SizeIs(1));
}

TEST_F(SidebarWindows, StoresAreSearchedByTheServer) {
  rig.Command("market");
  rig.Open(GameWindowKind::StoreSearch);
  rig.Tap("#sidebar-filters");
  rig.Tap("#sidebar-store-type-2");
  rig.Type("#sidebar-search", "шкур");
  rig.Tap("#sidebar-search-go");
  // Opening the window, choosing the type and searching each send a request. The last holds the
  // length 4 and then "шкур" in UTF-16, low byte first: 4804, 3a04, 4304, 4004.
  EXPECT_THAT(rig.Sent("d01402"),
              ElementsAre("d01402000003ffff00", "d01402000001ffff00", "d01402040048043a044304400401ffff00"));
  EXPECT_TRUE(rig.Sees("покупает") && rig.Sees("66 остры за штуку") && !rig.Sees("70 остры за штуку"));
  rig.Tap("#sidebar-stores-tab-2");
  EXPECT_TRUE(rig.Sees("остры за сделку") && !rig.Sees("#sidebar-filters"));
}

TEST_F(SidebarWindows, AStoreThatWasFoundOpensAtTheFirstPress) {
  rig.Command("market");
  rig.Open(GameWindowKind::StoreSearch);
  // A copy, so the offer stays usable when the window's list changes.
  const SidebarStoreOffer offer = rig.windows.Get<Sidebar>().store.storeOffers.at(0);
  // The vendor must not be the target already, or the test would not show that one press is
  // enough.
  ASSERT_NE(rig.client.stores.TargetId(), offer.vendorId);
  rig.Until([&] { return rig.features.actors.Avatar(offer.vendorId) != nullptr; });
  rig.Tap(Concat("#sidebar-visit-", offer.vendorId));
  rig.Advance(3);
  EXPECT_TRUE(rig.Sees(Concat("Личная лавка - ", offer.vendor)));
}

TEST_F(SidebarWindows, BlessingsAndCommandsAreAnsweredByPages) {
  rig.Tap("#hud-global-menu");
  rig.Tap("#hud-sidebar-Buffs");
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Dialogue);
  rig.Tap("Попутный ветер");
  EXPECT_TRUE(rig.Sees("В добрый путь"));
  rig.Tap("#window-close");
  rig.Tap("#hud-global-menu");
  rig.Tap("#hud-whoami");
  EXPECT_TRUE(rig.Sees("В книге гавани"));
}

}  // namespace
}  // namespace orvessa
