/*
 * Checks enchanting in both modes of the window: the batch, which gives attempts to a few chosen
 * items, and the mass mode, which works in rounds on a selection. The fixture gives scrolls and
 * three weapons; tests fix the outcomes with the luck command, start a run through its prompt and
 * compare item levels with the requests sent. Muted requests and answers fed in by hand stop a run
 * at a given step or deliver an answer late. Other tests cover the risk shown in the prompt,
 * remembered answers and the text of a chance.
 */
#include "sample_game/items.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "services/enchant/item_enchant_window.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using namespace sample::item;

// Attempts marks the requests of the batch and Rounds those of the mass mode; both are compared
// with the start of what was sent.
const std::string Attempts = "5f", Rounds = "d03102";

struct Enchanting : testing::Test {
  Enchanting() {
    rig.Command(Concat("give ", WeaponScroll, " 30"));
    for (const int weapon : {Greatsword, TideBlade, TwinBlades}) rig.Command(Concat("give ", weapon));
    rig.Open(GameWindowKind::ItemEnchant);
  }
  // Returns 0 when the item is not in the bag, which Level turns into -1.
  std::int32_t ObjectOf(int itemId) const {
    for (const auto& [id, item] : *rig.client.stores.inventorySkills.Items()) {
      if (item->itemId == itemId) return id;
    }
    return 0;
  }
  // A result of -1 means that the item is gone, which keeps a broken weapon apart from one at +0.
  int Level(int itemId) const {
    const InventoryItem* item = rig.client.stores.inventorySkills.FindItem(ObjectOf(itemId));
    return item ? item->enchant : -1;
  }
  // A tap toggles a tile, so naming the same weapon twice chooses it and takes it out again.
  void Choose(std::initializer_list<int> weapons) {
    for (const int weapon : weapons) rig.Tap(Concat(".item-enchant-tile.item-of-", weapon));
  }
  // Presses a button, and accepts the prompt that it opens.
  void Start(std::string_view button, std::string_view accept) {
    rig.Tap(button);
    rig.Tap(accept);
  }
  ItemEnchantWindow& window() { return rig.windows.Get<ItemEnchantWindow>(); }

  WindowRig rig;
};

TEST_F(Enchanting, GivesEachChosenItemOneAttemptAndTouchesNoOther) {
  Choose({Greatsword, TideBlade});
  rig.Command("luck good good");
  rig.Sent();
  Start("#item-enchant-confirm", "#item-enchant-prompt-accept");
  EXPECT_THAT(rig.Sent(Attempts), SizeIs(1));
  rig.Advance(1);
  rig.Advance(1);
  EXPECT_EQ(Level(Greatsword), 1);
  EXPECT_EQ(Level(TideBlade), 1);
  EXPECT_EQ(Level(TwinBlades), 0);
  // The first request was already handed over above, so this one is the second item's: one attempt
  // each, and none for the twin blades.
  EXPECT_THAT(rig.Sent(Attempts), SizeIs(1));
  EXPECT_TRUE(rig.Sees("Успех: 2 · Неудача: 0 · Разрушено: 0"));
  EXPECT_TRUE(rig.Enabled("#item-enchant-confirm"));
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
}

TEST_F(Enchanting, GoesOnToItsGoalAndNoFarther) {
  rig.Command(Concat("enchanted ", Greatsword, " 4"));
  Choose({Greatsword});
  rig.Command("luck good good good good");
  rig.Tap("#item-enchant-auto");
  rig.Tap("#item-enchant-preset-6");
  rig.Tap("#item-enchant-prompt-accept");
  rig.Advance(5);
  // Two attempts lead from +4 to +6, so the run has to stop although four good results were
  // prepared.
  EXPECT_EQ(Level(Greatsword), 6);
  EXPECT_FALSE(window().batch.Running());

  rig.Command("luck bad");
  Start("#item-enchant-confirm", "#item-enchant-prompt-accept");
  EXPECT_EQ(Level(Greatsword), -1);
  EXPECT_TRUE(rig.Sees("Предмет разрушен"));
  EXPECT_THAT(window().batch.Items(), IsEmpty());
}

// Whatever it waits for, a run that is stopped or closed attempts nothing more.
TEST_F(Enchanting, TheRunStopsAtEachOfItsSteps) {
  const std::string result = "87 00000000 0f240000 0100000000000000 00000000 0000000000000000 63000000";
  const struct {
    const char *step, *muted;
    std::function<void()> arrange;
  } steps[] = {{"the check of the next item", "d04900", [&] { rig.Advance(1); }},
               {"the result", "5f", [] {}},
               {"the bag", "5f", [&] { rig.Receive(result); }},
               {"the pause", "", [] {}}};
  for (const auto& step : steps) {
    for (const std::string_view end : {"#item-enchant-auto", "#window-close"}) {
      SCOPED_TRACE(Concat(step.step, ' ', end));
      rig.Mute("");
      rig.Open(GameWindowKind::ItemEnchant);
      // The choice can outlive the closing of the window, and a second tap would take the blade
      // out again.
      if (window().batch.Items().empty()) Choose({TideBlade});
      rig.Command("luck good good good good good");
      rig.Tap("#item-enchant-auto");
      // The goal is set as far as +16 so that the run cannot reach it and end by itself before the
      // stop.
      rig.Tap("#item-enchant-preset-16");
      rig.Mute(step.muted);
      rig.Tap("#item-enchant-prompt-accept");
      step.arrange();
      ASSERT_TRUE(window().batch.Running());
      // Drops the attempts made so far, so that those counted below were sent after the stop.
      rig.Sent();
      rig.Tap(end);
      rig.Mute("");
      rig.Advance(12);
      EXPECT_THAT(rig.Sent(Attempts), IsEmpty());
      EXPECT_FALSE(window().batch.Running());
      if (rig.windows.IsOpen()) rig.Tap("#window-close");
      rig.Advance(1);
    }
  }
}

TEST_F(Enchanting, ABagThatNeverShowsTheResultEndsTheRun) {
  Choose({Greatsword});
  rig.Tap("#item-enchant-auto");
  rig.Tap("#item-enchant-preset-16");
  rig.Mute(Attempts);
  rig.Tap("#item-enchant-prompt-accept");
  rig.Receive(Concat("87 00000000 8f230000 0100000000000000 00000000 0000000000000000 01000000"));
  // The run still waits for the bag at 2.8 seconds and has given up at 3.2, so the limit lies
  // between the two.
  rig.Advance(2.8);
  EXPECT_TRUE(window().batch.Running());
  rig.Advance(0.4);
  EXPECT_FALSE(window().batch.Running());
  EXPECT_TRUE(rig.Sees("Успех: +0 → +1"));
  EXPECT_THAT(rig.Sent(Attempts), SizeIs(1));
}

struct MassEnchanting : Enchanting {
  // Leaves a selection alone that is still there from an earlier pass and selects everything only
  // when nothing is chosen.
  void Select() {
    rig.Tap("#item-enchant-mode-mass");
    if (window().mass.Selection().empty()) rig.Tap("#item-enchant-mass-all");
  }
};

TEST_F(MassEnchanting, RepeatsItsRoundsUntilAllHaveReachedTheGoalOrBroken) {
  for (const int weapon : {Greatsword, TideBlade, TwinBlades}) rig.Command(Concat("enchanted ", weapon, " 5"));
  Select();
  // Takes the twin blades out of the full selection; they have to stay at +5 below.
  rig.Tap(Concat(".item-enchant-tile.item-of-", TwinBlades));
  rig.Command("luck good bad good good");
  Start("#item-enchant-mass-start", "#item-enchant-mass-prompt-accept");
  rig.Advance(5);
  EXPECT_EQ(window().mass.Sum().broken, 1);
  // Which of the two weapons gets the good result is left open. One reaches +6 and the other
  // breaks, which Level reports as -1, so the larger of the two is 6 either way.
  EXPECT_EQ(std::max(Level(Greatsword), Level(TideBlade)), 6);
  EXPECT_EQ(Level(TwinBlades), 5);
  EXPECT_THAT(rig.Sent(Rounds), SizeIs(1));
  EXPECT_TRUE(rig.Sees("Успех 1 · Неудача 0 · Разрушено 1") || rig.Sees("Успех 1 · Неудача 1 · Разрушено 1"));
  EXPECT_TRUE(rig.Sees("#item-enchant-mass-loot"));
}

TEST_F(MassEnchanting, WhatHasLeftTheBagIsNoLongerCounted) {
  Select();
  ASSERT_TRUE(rig.Sees("Выбрано 3 из 40"));
  // The removed item is copied from the store, so the blade must still be in the bag when this
  // update is built.
  rig.Receive(packets::InventoryUpdate(
      {{ItemChange::Removed, *rig.client.stores.inventorySkills.FindItem(ObjectOf(TideBlade))}}));
  EXPECT_TRUE(rig.Sees("Выбрано 2 из 40"));
}

TEST_F(MassEnchanting, TheRunStopsAtEachOfItsSteps) {
  const std::pair<const char*, const char*> steps[] = {
      {"arming", "d02c02"}, {"checking", "d03002"}, {"enchanting", "d03102"}, {"settling", ""}};
  for (const auto& [step, muted] : steps) {
    for (const std::string_view end : {"#item-enchant-mass-stop", "#window-close"}) {
      SCOPED_TRACE(Concat(step, ' ', end));
      rig.Mute("");
      rig.Open(GameWindowKind::ItemEnchant);
      Select();
      rig.Advance(1);
      rig.Command("luck good good good good good good good good good");
      rig.Tap("#item-enchant-mass-start");
      // Muted after the prompt has opened and before it is accepted, so the step that is held
      // belongs to the run itself.
      rig.Mute(muted);
      rig.Tap("#item-enchant-mass-prompt-accept");
      ASSERT_TRUE(window().mass.Running());
      rig.Sent();
      rig.Tap(end);
      rig.Mute("");
      rig.Advance(12);
      EXPECT_THAT(rig.Sent(Rounds), IsEmpty());
      EXPECT_FALSE(window().mass.Running());
      if (rig.windows.IsOpen()) rig.Tap("#window-close");
      rig.Advance(1);
    }
  }
}

TEST_F(MassEnchanting, WaitsForTheCheckOfTheSelection) {
  Select();
  rig.Mute("d03002");
  rig.Tap(Concat(".item-enchant-tile.item-of-", TwinBlades));
  rig.Advance(1);
  // The selection has changed and its check is unanswered, so the button stays off until the
  // answer below arrives.
  EXPECT_FALSE(rig.Enabled("#item-enchant-mass-start"));
  rig.Receive(packets::Words(MultiEnchantOpcode::CheckAnswer, {0}));
  EXPECT_TRUE(rig.Enabled("#item-enchant-mass-start"));
}

// The server tells the risk of the present level only: up to +3 nothing breaks.
TEST_F(Enchanting, AGoalAboveTheNextLevelPromisesNothing) {
  const std::string_view stays = "При неудаче предмет останется", may = "Обычный свиток разрушает предмет";
  rig.Command(Concat("enchanted ", Greatsword, " 2"));
  Choose({Greatsword});
  rig.Tap("#item-enchant-auto");
  rig.Tap("#item-enchant-preset-6");
  // From +2 the goal of +6 passes levels whose risk is not known yet, so the prompt must not
  // promise that the item stays.
  EXPECT_TRUE(rig.Sees(may) && !rig.Sees(stays));
  rig.Tap("#item-enchant-target-down");
  rig.Tap("#item-enchant-target-down");
  rig.Tap("#item-enchant-target-down");
  // Three steps down from 6 give a goal of 3, a single attempt from +2, and for that one the known
  // risk holds.
  EXPECT_TRUE(rig.Sees(stays) && !rig.Sees(may));
  rig.Tap("#item-enchant-prompt-cancel");
  rig.Tap("#item-enchant-mode-mass");
  rig.Advance(1);
  rig.Tap("#item-enchant-mass-start");
  EXPECT_TRUE(rig.Sees(may) && !rig.Sees(stays));
  rig.Tap("#item-enchant-mass-prompt-cancel");
  // One round raises an item by a single level at most, so the promise can be made again.
  rig.Tap("#item-enchant-mass-once");
  rig.Tap("#item-enchant-mass-start");
  EXPECT_TRUE(rig.Sees(stays) && !rig.Sees(may));
  rig.Tap("#item-enchant-mass-prompt-cancel");

  // The risk at +2 says nothing about the risk at +3.
  rig.Tap("#item-enchant-mode-single");
  // Muted before the level changes, so the risk told for +2 is all the window has when the item is
  // at +3.
  rig.Mute("d02802");
  rig.Command(Concat("enchanted ", Greatsword, " 3"));
  rig.Tap("#item-enchant-confirm");
  EXPECT_FALSE(rig.Sees(stays));
}

TEST_F(Enchanting, AnAnswerIsRememberedForItsRiskOnly) {
  rig.Command(Concat("enchanted ", Greatsword, " 1"));
  Choose({Greatsword});
  rig.Command("luck good good bad");
  rig.Tap("#item-enchant-confirm");
  rig.Tap("#item-enchant-remember");
  rig.Tap("#item-enchant-prompt-accept");
  rig.Advance(1);
  rig.Tap("#item-enchant-confirm");
  rig.Advance(1);
  // The second attempt, from +2 to +3, went through without a prompt because the remembered answer
  // still covered its risk.
  ASSERT_EQ(Level(Greatsword), 3);
  rig.Tap("#item-enchant-confirm");
  rig.Advance(1);
  EXPECT_TRUE(rig.Sees("при неудаче предмет исчезнет навсегда"));
  // At +3 the item can break, so the prompt is back. Had the old answer held, the bad result left
  // over would have destroyed the sword.
  EXPECT_EQ(Level(Greatsword), 3);
}

TEST_F(Enchanting, AnAnswerForNoRiskDoesNotHoldWhileTheRiskIsUnknown) {
  Choose({Greatsword});
  rig.Command("luck good good");
  rig.Tap("#item-enchant-confirm");
  rig.Tap("#item-enchant-remember");
  // The mute comes before the first attempt is accepted, so the risk at the new level is never
  // told.
  rig.Mute("d02802");
  rig.Tap("#item-enchant-prompt-accept");
  rig.Advance(1);
  rig.Tap("#item-enchant-confirm");
  rig.Advance(1);
  EXPECT_TRUE(rig.Sees("#item-enchant-prompt-accept"));
  // A second good result is ready, so a level of 1 shows that no attempt was made behind the
  // prompt.
  EXPECT_EQ(Level(Greatsword), 1);
}

TEST_F(Enchanting, ADoubleTapWithARememberedAnswerMakesOneAttempt) {
  Choose({Greatsword});
  rig.Command("luck good good good");
  rig.Tap("#item-enchant-confirm");
  rig.Tap("#item-enchant-remember");
  rig.Tap("#item-enchant-prompt-accept");
  rig.Advance(1);
  ASSERT_EQ(Level(Greatsword), 1);
  const Vec2 place = rig.player.Get("#item-enchant-confirm")->PanelRect().Center();
  for (int presses = 0; presses < 2; ++presses) {
    rig.player.Tap(place);
    rig.SettleInNoTime();
    rig.clock.Advance(0.2);
    rig.player.Wait(0.2);
  }
  rig.Advance(1);
  // Two good results were left for the two taps, so a level of 3 would mean that the second tap
  // counted.
  EXPECT_EQ(Level(Greatsword), 2);
}

// A player who presses the same place again has not read the question.
TEST_F(Enchanting, TheAnswerLiesBesideTheWholeButtonThatAsked) {
  rig.Resize(800, 360, 1);
  Choose({Greatsword});
  // The button's place is noted before the tap, because the prompt may change what is on the
  // screen.
  const Rect asked = rig.player.Get("#item-enchant-confirm")->PanelRect();
  rig.Tap("#item-enchant-confirm");
  // The answer has to start to the right of the button's right edge, x + width, even on a screen
  // of 800 by 360.
  EXPECT_GT(rig.player.Get("#item-enchant-prompt-accept")->PanelRect().x, asked.x + asked.width);
}

TEST_F(Enchanting, WhatWasTakenOutStaysOutWhenItsCheckIsAnswered) {
  const std::int32_t sword = ObjectOf(Greatsword);
  rig.Mute("d04900");
  // The second tap takes the sword out while its check is still open, so both answers below come
  // for an item that is no longer chosen.
  Choose({Greatsword, Greatsword});
  rig.Receive(packets::Words(ItemEnchantOpcode::TargetAnswer, {sword}));
  rig.Receive(packets::Words(ItemEnchantOpcode::Chances, {1, sword, 10'000, 10'000, 0, 0, 0}));
  EXPECT_THAT(window().batch.Items(), IsEmpty());
  // An item whose check was already answered does not come back either.
  rig.Mute("");
  Choose({TideBlade, TideBlade});
  rig.Receive(packets::Words(ItemEnchantOpcode::FailReward, {sword, 0, 0, 0}));
  EXPECT_THAT(window().batch.Items(), IsEmpty());
  EXPECT_FALSE(rig.Enabled("#item-enchant-confirm"));
}

TEST_F(Enchanting, ARefusedScrollIsSaidWhateverIsChosen) {
  rig.Command(Concat("give ", BlessedWeaponScroll));
  Choose({Greatsword, TideBlade});
  rig.Mute("d0e400");
  rig.Tap("#item-enchant-scroll-slot");
  rig.Tap(Concat("#item-enchant-picker-", BlessedWeaponScroll));
  rig.Receive(packets::Words(ItemEnchantOpcode::ScrollAnswer, {0}));
  rig.Advance(1);
  EXPECT_TRUE(rig.Sees("Этот свиток не подходит для заточки."));
  // The refusal concerns the scroll, so both weapons stay chosen.
  EXPECT_THAT(window().batch.Items(), SizeIs(2));
}

TEST_F(Enchanting, ADisconnectEndsEverything) {
  Choose({Greatsword});
  rig.Mute(Attempts);
  rig.Tap("#item-enchant-auto");
  rig.Tap("#item-enchant-prompt-accept");
  ASSERT_TRUE(window().batch.Running());
  rig.Disconnect();
  EXPECT_FALSE(window().batch.Running());
  EXPECT_EQ(window().store.ScrollItemId(), 0);
}

TEST(EnchantChance, HasAtMostOneDecimal) {
  // Points are hundredths of a percent. 1235 is 12.35 and rounds up to 12.4, 4 is 0.04 and rounds
  // to 0, and a decimal of zero is left off, as in 100%.
  const std::pair<int, const char*> cases[] = {
      {3333, "33.3%"}, {10000, "100%"}, {250, "2.5%"}, {1235, "12.4%"}, {4, "0%"}};
  for (const auto& [points, text] : cases) EXPECT_EQ(ItemEnchantWindow::ChanceText(points), text);
}

}  // namespace
}  // namespace orvessa
