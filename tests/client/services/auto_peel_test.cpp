/*
 * Checks that opening boxes in a row opens no more than was asked for and ends on a stop, a closed
 * window or a box that fails. The fixture puts nine parcels in the bag and selects them in the
 * window; Open types an amount and starts the run. Tests compare what is left in the bag with the
 * requests sent.
 */
#include "sample_game/items.h"
#include "services/auto_peel/auto_peel_window.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Phase = AutoPeelWindow::Phase;

const std::string Boxes = "d04502";

struct AutoPeel : testing::Test {
  AutoPeel() {
    rig.Command(Concat("give ", sample::item::Parcel, " 9"));
    rig.Open(GameWindowKind::ItemAutoPeel);
    rig.Tap(Concat(".item-of-", sample::item::Parcel));
  }
  // Returns the count of the first stack found, and 0 once the parcels are gone from the bag.
  std::int64_t Held() const {
    for (const auto& [id, item] : *rig.client.stores.inventorySkills.Items()) {
      if (item->itemId == sample::item::Parcel) return item->count;
    }
    return 0;
  }
  void Open(std::string_view amount) {
    rig.Type("#auto-peel-amount", amount);
    rig.Tap("#auto-peel-start");
  }
  AutoPeelWindow& window() { return rig.windows.Get<AutoPeelWindow>(); }

  WindowRig rig;
};

TEST_F(AutoPeel, OpensAsManyAsWereAskedForAndNoMore) {
  Open("3");
  rig.Advance(2);
  // Nine parcels less the three opened leave six, with one request for each box.
  EXPECT_EQ(Held(), 6);
  EXPECT_THAT(rig.Sent(Boxes), SizeIs(3));
  EXPECT_TRUE(rig.Sees("Открыто: 3.") && rig.Sees(Concat("#auto-peel-reward-", sample::item::HealingPotion)));
  EXPECT_TRUE(rig.Enabled("#auto-peel-start"));

  // The run also ends in time when the server reports another count.
  rig.Mute(Boxes);
  Open("1");
  rig.Receive("fe 0403 01 0900000000000000 0800000000000000 00000000");
  rig.Advance(2);
  EXPECT_THAT(rig.Sent(Boxes), SizeIs(1));
}

TEST_F(AutoPeel, TheRunStopsAtEachOfItsSteps) {
  // With the request muted the run is stopped while it waits for an answer; with the other value
  // the first box is answered and the stop comes after it.
  for (const std::string_view muted : {std::string_view(Boxes), std::string_view()}) {
    for (const std::string_view end : {"#auto-peel-stop", "#window-close"}) {
      SCOPED_TRACE(Concat(muted, ' ', end));
      rig.Mute("");
      rig.Open(GameWindowKind::ItemAutoPeel);
      rig.Mute(muted);
      Open("2");
      ASSERT_EQ(window().At(), Phase::Running);
      rig.Sent();
      rig.Tap(end);
      rig.Advance(9);
      EXPECT_THAT(rig.Sent(Boxes), IsEmpty());
      EXPECT_NE(window().At(), Phase::Running);
      rig.Mute("");
      if (rig.windows.IsOpen()) rig.Tap("#window-close");
    }
  }
}

TEST_F(AutoPeel, PressingTheSamePlaceAgainChangesNothing) {
  rig.Command(Concat("give ", sample::item::Parcel, " 90"));
  rig.Type("#auto-peel-amount", "99");
  for (const auto& [button, running] : {std::pair("#auto-peel-start", true), std::pair("#auto-peel-stop", false)}) {
    // The place is read once, before the presses, because the button there may change after the
    // first one. The stop button is looked up only on the second pass, when the run is on.
    const Vec2 place = rig.player.Get(button)->PanelRect().Center();
    for (int presses = 0; presses < 3; ++presses) {
      rig.player.Tap(place);
      rig.Advance(0.5);
    }
    EXPECT_EQ(window().At() == Phase::Running, running) << button;
  }
  // Boxes must be left over, or the run might have ended by running out and not by the stop.
  EXPECT_GT(Held(), 0);
}

// After a run the amount is reset to all boxes that are left, and a second tap would open them.
TEST_F(AutoPeel, ADoubleTapOpensWhatWasAskedForOnly) {
  rig.Type("#auto-peel-amount", "1");
  const Vec2 place = rig.player.Get("#auto-peel-start")->PanelRect().Center();
  for (int presses = 0; presses < 2; ++presses) {
    rig.player.Tap(place);
    // The test moves the clock and the player by hand, so the two taps lie just 0.2 seconds apart.
    rig.SettleInNoTime();
    rig.clock.Advance(0.2);
    rig.player.Wait(0.2);
  }
  rig.Advance(2);
  EXPECT_EQ(Held(), 8);
}

TEST_F(AutoPeel, ABoxThatDoesNotOpenEndsTheRun) {
  rig.Command("luck good bad");
  Open("5");
  rig.Advance(2);
  // The first box opens and the second fails, so one of the five is counted and 9 - 1 = 8 stay in
  // the bag.
  EXPECT_EQ(window().Opened(), 1);
  EXPECT_TRUE(rig.Sees("Коробка не открылась"));
  EXPECT_EQ(Held(), 8);
}

}  // namespace
}  // namespace orvessa
