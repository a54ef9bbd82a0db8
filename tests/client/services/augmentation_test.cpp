/*
 * Plays augmentation runs through a simulated client and checks which items end up augmented,
 * which requests went out and what the window reports. The fixture stocks the bag and visits the
 * augment page; tests then tap by selector, let time pass with Advance and read the inventory
 * store and the window's results. Sent hands over what has gone out since it was last asked, so a
 * call whose result is dropped starts the count anew. Mute leaves one kind of request unanswered,
 * which holds a run at a chosen step.
 */
#include "sample_game/items.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "services/augmentation/augmentation_window.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::IsEmpty;
using testing::SizeIs;
using namespace sample::item;
using Kind = AugmentationWindow::ResultKind;

struct Augmenting : testing::Test {
  Augmenting() {
    rig.Command("give 57 900000");
    for (const int weapon : {Greatsword, TideBlade}) rig.Command(Concat("give ", weapon));
    for (const int crystal : {CrystalC, CrystalA}) rig.Command(Concat("give ", crystal, " 90"));
    rig.Command(Concat("give ", LifeStone, " 20"));
    rig.Visit("augment");
  }
  // Looks through all items with this item id, so with two equal blades in the bag one augmented
  // blade is enough for true.
  bool Augmented(int itemId) const {
    for (const auto& [id, item] : *rig.client.stores.inventorySkills.Items()) {
      if (item->itemId == itemId && AugmentStore::Augmented(item.get())) return true;
    }
    return false;
  }
  // Keeps the order of the results, so one comparison checks both how many items were finished and
  // how they ended.
  std::vector<Kind> Ends() {
    std::vector<Kind> kinds;
    for (const auto& entry : window().Results()) kinds.push_back(entry.kind);
    return kinds;
  }
  AugmentationWindow& window() { return rig.windows.Get<AugmentationWindow>(); }

  WindowRig rig;
};

TEST_F(Augmenting, MeltsAStoneIntoEachQueuedItemAndTakesOneOut) {
  rig.Tap("#augment-select-all");
  // Select-all has queued both weapons, and a tap on a queued tile takes it out again: 2 - 1 = 1.
  rig.Tap(Concat(".augment-tile.item-of-", Greatsword));
  EXPECT_THAT(window().Queue(), SizeIs(1));
  rig.Sent();
  rig.Tap("#augment-go");
  rig.Advance(2);
  EXPECT_TRUE(Augmented(TideBlade) && !Augmented(Greatsword));
  EXPECT_EQ(Ends(), std::vector{Kind::Applied});
  EXPECT_THAT(rig.Sent("d03e"), SizeIs(1));
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);

  // The old augmentation has to be removed first.
  rig.Tap("#augment-go");
  EXPECT_TRUE(rig.Sees("#augment-replace-prompt"));
  rig.Tap("#augment-replace-accept");
  rig.Advance(3);
  EXPECT_TRUE(Augmented(TideBlade));
  EXPECT_THAT(rig.Sent("d040"), SizeIs(1));

  rig.Tap("#window-close");
  rig.Visit("augment_remove");
  rig.Tap(".augment-tile-augmented");
  rig.Tap("#augment-detail-remove");
  rig.Tap("#augment-remove-accept");
  rig.Advance(1);
  EXPECT_FALSE(Augmented(TideBlade));
  // The removal stands alone here: the Applied entries of the runs before it are not carried over.
  EXPECT_EQ(Ends(), std::vector{Kind::Removed});
}

TEST_F(Augmenting, AQuestionOverTheWindowDelaysOnlyTheNextItem) {
  rig.Tap("#augment-select-all");
  rig.Tap("#augment-go");
  rig.Command("invite-party");
  rig.Advance(5);
  // The item already begun is finished under the question, while the second is not started until
  // the invitation is answered.
  EXPECT_EQ(Ends(), std::vector{Kind::Applied});
  rig.Tap("#party-invitation-reject");
  rig.Advance(5);
  EXPECT_TRUE(Augmented(TideBlade) && Augmented(Greatsword));
}

TEST_F(Augmenting, AnItemWhoseOldStoneIsOutGetsItsNewOneAlsoAfterTheWindowIsClosed) {
  rig.Tap(Concat(".augment-tile.item-of-", TideBlade));
  rig.Tap("#augment-go");
  rig.Advance(2);
  rig.Tap("#augment-go");
  rig.Tap("#augment-replace-accept");
  // After 0.3 seconds the replacement is still under way, so closing now must not leave the blade
  // without either stone.
  rig.Advance(0.3);
  rig.Tap("#window-close");
  EXPECT_FALSE(rig.windows.IsOpen());
  rig.Advance(5);
  EXPECT_TRUE(Augmented(TideBlade));
  EXPECT_FALSE(window().Running());
}

TEST_F(Augmenting, TheResultNamesTheStoneThatWasSpentEvenIfItWasTheLast) {
  rig.Command(Concat("give ", GreatLifeStone));
  rig.Tap("#augment-stone-slot");
  rig.Tap(Concat("#augment-stone-", GreatLifeStone));
  rig.Tap(Concat(".augment-tile.item-of-", TideBlade));
  rig.Tap("#augment-go");
  rig.Advance(2);
  // This has to be an ASSERT, because front() on an empty list of results is undefined.
  ASSERT_EQ(Ends(), std::vector{Kind::Applied});
  EXPECT_EQ(window().Results().front().stoneItemId, GreatLifeStone);
}

TEST_F(Augmenting, OfTwoEqualBladesTheWornOneIsMarked) {
  rig.Command(Concat("give ", TideBlade));
  rig.Command(Concat("wear ", TideBlade));
  int worn = 0;
  const auto tiles = rig.player.Root()->FindAll(Concat(".augment-tile.item-of-", TideBlade));
  // Each tile with a worn mark adds one, so the pair compared below is two tiles and one mark.
  for (const Ref<Element>& tile : tiles) worn += bool(tile->Find(".item-worn"));
  EXPECT_EQ(std::pair(int(tiles.size()), worn), std::pair(2, 1));
}

TEST_F(Augmenting, ARefusalEndsTheRunWithTheServersReason) {
  rig.Tap("#augment-select-all");
  rig.Command("luck bad");
  rig.Tap("#augment-go");
  rig.Advance(1);
  EXPECT_EQ(Ends(), std::vector{Kind::Failed});
  EXPECT_TRUE(rig.Sees("Сервер отклонил аугментацию."));
  rig.Receive(packets::SystemMessage({2001}));
  EXPECT_TRUE(rig.Sees("Условия не выполнены"));
  // The order matters: the specific reason of 1973 comes first, and the general 2001 after it must
  // not replace its text.
  for (const int reason : {1973, 2001}) rig.Receive(packets::SystemMessage({reason}));
  EXPECT_TRUE(rig.Sees("персонаж обездвижен"));  // says more than the conditions in general
  EXPECT_FALSE(Augmented(TideBlade) || Augmented(Greatsword));
}

// Whatever it waits for, a run whose window is closed begins nothing more, and "Стоп" still finishes the current item.
TEST_F(Augmenting, TheRunStopsAtEachOfItsSteps) {
  const std::pair<const char*, const char*> steps[] = {
      {"rolling", "d03e"}, {"applying", "d04902"}, {"refreshing", "14"}};
  for (const auto& [step, muted] : steps) {
    for (const std::string_view end : {"#augment-stop", "#window-close"}) {
      SCOPED_TRACE(Concat(step, ' ', end));
      rig.Mute("");
      // New weapons are given on each pass because a queue of one could not show that the next
      // item is left alone.
      for (const int weapon : {Greatsword, TideBlade}) rig.Command(Concat("give ", weapon));
      rig.Visit("augment");
      rig.Tap("#augment-select-all");
      ASSERT_GE(window().Queue().size(), 2u);
      rig.Mute(muted);
      rig.Tap("#augment-go");
      ASSERT_TRUE(window().Running());
      // Drops the request of the item already begun, so that a d03e found later can only belong to
      // another item.
      rig.Sent();
      rig.Tap(end);
      // The server answers again from here on, so a run that had wrongly stayed alive would get
      // the chance to go on.
      rig.Mute("");
      rig.Advance(12);
      EXPECT_THAT(rig.Sent("d03e"), IsEmpty());
      EXPECT_FALSE(window().Running());
      if (rig.windows.IsOpen()) rig.Tap("#window-close");
    }
  }
}

// The item that has lost its stone gets the new one; the next keeps what it has.
TEST_F(Augmenting, AStopWhileAnOldStoneIsTakenOutFinishesThatItemOnly) {
  rig.Tap("#augment-select-all");
  rig.Tap("#augment-go");
  while (window().Running()) rig.Advance(1);
  ASSERT_TRUE(Augmented(TideBlade) && Augmented(Greatsword));
  rig.Tap("#augment-go");
  // From here the test plays the server: a request is muted before the step that sends it and its
  // answer is fed in by hand. That puts the stop exactly between the removal request and its
  // answer.
  rig.Mute("d040");
  rig.Tap("#augment-replace-accept");
  EXPECT_THAT(rig.Sent("d040"), SizeIs(1));
  rig.Tap("#augment-stop");
  EXPECT_FALSE(rig.Enabled("#augment-stop"));

  rig.Mute("d03e");
  rig.Receive(packets::Words(AugmentOpcode::Removed, {true}));
  rig.Advance(2);
  // The item has lost its old stone, so the new one is still requested, once, although the stop
  // was pressed before.
  EXPECT_THAT(rig.Sent("d03e"), SizeIs(1));
  rig.Mute("d04902");
  rig.Receive(packets::Words(AugmentOpcode::Rolled, {5, 6, 0, 0, 0, 0, 0, true}));
  // The answer names the object at the front of the queue and repeats the 5 and 6 of the roll
  // above.
  rig.Receive(packets::Begin(AugmentOpcode::Applied).C(true).D(window().Queue().front()).D(5).D(6).D(0).Bytes());
  rig.Mute("");
  rig.Sent();
  rig.Advance(5);
  EXPECT_FALSE(window().Running());
  // The first run had applied two stones, so a single entry also shows that a new run begins with
  // empty results.
  EXPECT_EQ(Ends(), std::vector{Kind::Applied});
  EXPECT_THAT(rig.Sent("d040"), IsEmpty());
  EXPECT_THAT(rig.Sent("d03e"), IsEmpty());
}

}  // namespace
}  // namespace orvessa
