/*
 * Crafts from the recipe book, orders from another player's workshop and opens an own one. The
 * fixture has the sandbox set up a workshop and hand out flax and wormwood, and opens the book
 * through its skill. A run of several items is a chain: each order waits for the answer to the one
 * before, so the tests advance the clock in steps until it has ended. They then compare the
 * packets, the messages and the items held.
 */
#include "trade/recipes/recipes_window.h"

#include "inventory/panel/inventory_skills_panel.h"
#include "sandbox/packets/message_packets.h"
#include "support/client/window_rig.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

constexpr int Flax = 9004, Wormwood = 9003, Bread = 9001, IronOre = 9005, WolfPelt = 9006, BoarTusk = 9008;

struct Recipes : testing::Test {
  Recipes() {
    rig.Command("workshop");
    rig.Command(Concat("give ", Flax, " 10"));
    rig.Command(Concat("give ", Wormwood, " 10"));
  }

  void OpenBook(int skillId) {
    EXPECT_TRUE(rig.features.panel->shortcuts.recipeBookSkill(skillId));
    rig.Settle();
  }
  std::int64_t Count(int itemId) const { return ServiceItemCount(rig.client.stores.inventorySkills, itemId); }
  // Waits until a run has ended: each item takes an answer and a pause.
  void LetItRun() {
    // Makes 4.8 seconds in all. The steps are short so that an answer can set off the next order
    // within the same wait.
    for (int step = 0; step < 12; ++step) rig.Advance(0.4);
  }

  WindowRig rig;
};

TEST_F(Recipes, ARunMakesOneAfterTheOtherAndCountsThem) {
  // This skill belongs to no recipe book, and the shortcut says so by returning false.
  EXPECT_FALSE(rig.features.panel->shortcuts.recipeBookSkill(7001));
  const std::int64_t bread = Count(Bread), flax = Count(Flax);
  OpenBook(1320);
  rig.Tap("#recipe-3");
  rig.Tap("#recipe-1");
  rig.Type("#recipe-amount", "1000");
  EXPECT_TRUE(rig.Sees("Введи число от 1 до 999"));
  EXPECT_FALSE(rig.Enabled("#recipe-craft"));
  rig.Type("#recipe-amount", "3");
  rig.Sent();
  rig.Tap("#recipe-craft");
  LetItRun();
  // Each packet makes one item of recipe 1, so three of them have to go out instead of one with an
  // amount. Each makes 2 loaves from 2 flax, hence 6 and 6 below.
  EXPECT_THAT(rig.Sent("b8"), ElementsAre("b801000000", "b801000000", "b801000000"));
  EXPECT_TRUE(rig.Sees("Создано предметов: 3"));
  EXPECT_EQ(Count(Bread), bread + 6);
  EXPECT_EQ(Count(Flax), flax - 6);

  // There is not enough material for this amount.
  rig.Type("#recipe-amount", "9");
  EXPECT_TRUE(rig.Sees("Хватит только на 2"));
  rig.Tap("#recipe-craft");
  LetItRun();
  EXPECT_THAT(rig.Sent("b8"), SizeIs(2));
  EXPECT_TRUE(rig.Sees("Создано предметов: 2") && rig.Sees("Не хватает материалов"));
}

TEST_F(Recipes, ARunThatIsStoppedSaysWhatItHasMadeAndOneThatBreaksOffSaysWhy) {
  OpenBook(1320);
  // Silence has to come second, because the mute is not lifted again.
  for (const bool silence : {false, true}) {
    SCOPED_TRACE(silence);
    rig.Tap("#recipe-3");
    rig.Tap("#recipe-1");
    rig.Type("#recipe-amount", "3");
    rig.Sent();
    rig.Tap("#recipe-craft");
    if (silence) {
      // The first order is already out and gets its answer. The second goes out after the pause
      // and gets none, so the run breaks off after 8 seconds with two orders sent.
      rig.Mute("b8");
      rig.Advance(0.4);
      rig.Advance(8.1);
    } else {
      rig.Tap("#recipe-craft");  // stops it
    }
    LetItRun();
    EXPECT_TRUE(rig.Sees(silence ? "Сервер не ответил: создание недоступно" : "Создано предметов: 1"));
    EXPECT_THAT(rig.Sent("b8"), SizeIs(silence ? 2 : 1));
  }
}

TEST_F(Recipes, TheFirstOneIsChosenInThePlaceOfADeletedOne) {
  OpenBook(1320);
  rig.Tap("#recipe-3");
  const Rect asked = rig.player.Get("#recipe-delete")->PanelRect();
  rig.Tap("#recipe-delete");
  // The question must not appear under the finger, or a double tap would delete the recipe.
  EXPECT_FALSE(rig.player.Get("#recipe-delete-yes")->PanelRect().Overlaps(asked));
  rig.Tap("#recipe-delete-yes");
  EXPECT_TRUE(rig.player.Get("#recipe-1")->HasClass("commerce-chosen") && !rig.Sees("#recipe-3"));
}

TEST_F(Recipes, NoOtherOneCanBeChosenWhileDetailsAreOnTheirWay) {
  OpenBook(1320);
  rig.Mute("b7");
  rig.Tap("#recipe-3");
  // The details of recipe 3 are still on their way, so this tap changes nothing and asks for
  // nothing.
  rig.Tap("#recipe-1");
  EXPECT_THAT(rig.Sent("b7"), ElementsAre("b703000000"));
  EXPECT_TRUE(rig.player.Get("#recipe-3")->HasClass("commerce-chosen"));
}

TEST_F(Recipes, ACrafterWorksForAFeeWithTheCustomersMaterials) {
  rig.Command(Concat("give ", IronOre, " 30"));
  rig.Command(Concat("give ", WolfPelt, " 6"));
  rig.Command(Concat("give ", BoarTusk, " 6"));
  const std::int64_t money = rig.client.stores.inventorySkills.Ostra(), ore = Count(IronOre);
  rig.Command("target Горан");
  OpenBook(172);
  rig.Tap("#recipe-visit");
  EXPECT_TRUE(rig.Sees("Мастерская: Горан") && rig.Sees("«Скую быстро и честно»"));
  rig.Sent();
  rig.Type("#recipe-shop-amount", "2");
  // The fee is 150 for each item.
  EXPECT_TRUE(rig.Sees("Заказать × 2 · 300"));
  rig.Tap("#recipe-shop-order");
  LetItRun();
  // The details are requested again for every order.
  const std::string asks = "be64ae0a0002000000", orders = "bf64ae0a00020000000000000000000000";
  EXPECT_THAT(rig.Sent(), ElementsAre(asks, orders, asks, orders));
  // Each item takes 12 ore from the customer, not from the crafter.
  EXPECT_EQ(Count(IronOre), ore - 24);
  EXPECT_EQ(rig.client.stores.inventorySkills.Ostra(), money - 300);
}

TEST_F(Recipes, TheOwnWorkshopOpensAndForbidsCrafting) {
  OpenBook(172);
  rig.Tap("#recipe-workshop");
  rig.Tap("#recipe-tile-2");
  rig.Tap("#recipe-workshop-open");
  EXPECT_TRUE(rig.Sees("Укажите цену от 0"));
  rig.Type("#recipe-offer-price-2", "500");
  rig.Type("#recipe-workshop-title", "Мечи");
  rig.Sent();
  rig.Tap("#recipe-workshop-open");
  // The first packet carries the title as UTF-16 with a closing zero. The second lists one offer:
  // recipe 2 for 500, which is f401 with the low byte first.
  EXPECT_THAT(rig.Sent(), ElementsAre("ba1c043504470438040000", "bb0100000002000000f401000000000000"));
  EXPECT_TRUE(rig.Sees("Сервер подтвердил открытие мастерской."));

  rig.Tap("#window-close");
  OpenBook(1320);
  rig.Tap("#recipe-craft");
  EXPECT_TRUE(rig.Sees("Сначала закройте свою мастерскую"));
  rig.Sent();
  rig.Tap("#recipe-workshop");
  EXPECT_THAT(rig.Sent(), ElementsAre("bc", "b9")) << "what is open closes first";
  EXPECT_TRUE(rig.Sees("#recipe-offer-2"));
  rig.Tap("#window-close");
  // Closing the window gives up an unfinished set-up, and the server has to be told.
  EXPECT_THAT(rig.Sent(), ElementsAre("bc"));

  OpenBook(1320);
  rig.Tap("#recipe-workshop");
  rig.Tap("#recipe-workshop-quit");
  EXPECT_TRUE(rig.Sees("Сервер подтвердил закрытие мастерской."));
}

TEST_F(Recipes, AWorkshopOpensAlsoWhenTheWindowIsClosedBeforeItsAnswer) {
  const auto does = [&] { return rig.client.stores.world.Player()->operationType; };
  for (const bool opens : {true, false}) {
    OpenBook(172);
    rig.Tap("#recipe-workshop");
    // The second pass may find the offer still listed from the first, and then it must not be
    // tapped again.
    if (!rig.Sees("#recipe-offer-2")) rig.Tap("#recipe-tile-2");
    rig.Type("#recipe-offer-price-2", "500");
    rig.Mute("bb");
    rig.Sent();
    rig.Tap("#recipe-workshop-open");
    const std::vector<std::string> order = rig.Sent("bb");
    ASSERT_THAT(order, SizeIs(1));
    rig.Tap("#window-close");
    rig.Mute("");
    // One pass delivers the held order after the window has closed, so the workshop has to open
    // all the same. The other never delivers it, and after 9 seconds the player must be free
    // again.
    if (opens) rig.client.session->SendWorld(support::FromHex(order.front())).Detach();
    rig.Advance(9);
    EXPECT_EQ(does(), opens ? StoreOperation::Manufacture : StoreOperation::None) << "no set-up is left behind";
  }
}

TEST(RecipesInTown, TheSmithOpensTheBook) {
  constexpr int WithTheSmith = 20;
  // Has a rig of its own because the smith appears only with this many inhabitants.
  WindowRig rig{{}, WithTheSmith};
  rig.Command("talk Брам");
  rig.Tap("Покажите рецепты");
  EXPECT_TRUE(rig.Sees("Книга рецептов") && rig.Sees("#recipe-2"));
}

}  // namespace
}  // namespace orvessa
