/*
 * Works the ability window by tapping and checks what becomes of the points: they stay in the
 * window until they are applied and confirmed, then go out in one packet. The fixture opens the
 * window and discards what that sent, so a test starts with an empty list. Presets, late or absent
 * answers and windows opened by the server follow.
 */
#include "services/abilities/ability_window.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

struct Abilities : testing::Test {
  Abilities() {
    rig.Open(GameWindowKind::Ability);
    rig.Sent();
  }
  // The plus button belongs to the tip that a tap on the slot opens. The tip is closed again so
  // that it does not stay over the next control.
  void Add(int skill, int points) {
    rig.Tap(Concat("#ability-slot-", skill));
    while (points-- > 0) rig.Tap("#ability-plus");
    rig.features.document.toolkit.HideTooltip();
  }
  int Level(int skill) {
    return rig.windows.Get<AbilityWindow>().store.Snapshot()->levels[AbilityTree::IndexOf(skill)];
  }
  WindowRig rig;
};

TEST_F(Abilities, PointsAreSentOnlyAfterTheQuestion) {
  Add(31051, 3);
  Add(31052, 2);
  Add(31055, 1);
  rig.Tap("#ability-slot-31052");
  EXPECT_FALSE(rig.Enabled("#ability-minus"));  // the row below depends on it
  rig.features.document.toolkit.HideTooltip();
  rig.Tap("#ability-apply");
  EXPECT_THAT(rig.Sent("d0"), SizeIs(0));
  rig.Tap("#ability-dialog-ok");
  // Six points in all, then three pairs: 31051 with 3, 31052 with 2 and 31055 with 1. The two
  // zeros at the end stand for trees without points.
  EXPECT_THAT(rig.Sent("d0"),
              ElementsAre("d0ea0006000000030000004b790000030000004c790000020000004f7900000100000000000000"
                          "00000000"));
  EXPECT_TRUE(Level(31051) == 3 && Level(31055) == 1 && !rig.Enabled("#ability-apply"));

  Add(31072, 1);
  rig.Tap("#ability-cancel");
  EXPECT_FALSE(rig.Enabled("#ability-apply"));
  rig.Tap("#ability-reset");
  rig.Tap("#ability-dialog-ok");
  EXPECT_EQ(Level(31051), 0);
}

TEST_F(Abilities, APresetSwitchTakesItsTimeAndDropsWhatWasNotApplied) {
  Add(31051, 1);
  rig.Tap("#ability-preset-b");
  EXPECT_FALSE(rig.Enabled("#ability-apply") || rig.Enabled("#ability-preset-a"));
  rig.Advance(5.6);
  rig.Until([&] { return rig.Enabled("#ability-preset-a"); });
  // From here the server stays silent, so the confirmed points lead to the message after ten
  // seconds.
  rig.Mute("d0ea");
  Add(31051, 1);
  rig.Tap("#ability-apply");
  rig.Tap("#ability-dialog-ok");
  rig.Advance(10.1);
  EXPECT_TRUE(rig.Sees("Сервер не ответил. Откройте окно способностей снова."));
}

TEST_F(Abilities, ATipThatWasOpenedTooEarlyLearnsOfTheAnswer) {
  rig.Mute("d0eb");
  rig.Open(GameWindowKind::Ability);
  rig.Tap("#ability-slot-31051");
  EXPECT_FALSE(rig.Enabled("#ability-plus"));
  // Delivers by hand the answer that was muted. The open tip has to pick it up without another
  // tap.
  rig.Receive("fe 6001 01 05000000 05000000 00 0000000000000000 05000000 00000000 00000000");
  rig.Until([&] { return rig.Enabled("#ability-plus"); });
}

TEST_F(Abilities, TheServerOpensTheWindowWhenNoOtherIsThere) {
  rig.Open(GameWindowKind::Map);
  rig.Command("abilities show");
  // The server's request is kept until the map is closed, and does not push it aside.
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Map);
  rig.Tap("#window-close");
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Ability);
  rig.Command("abilities close");
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Closed);
}

TEST(AbilityCells, FillTheTrees) {
  EXPECT_EQ(AbilityWindow::CellSize({900, 400}), 55);
  EXPECT_EQ(AbilityWindow::CellSize({300, 200}), 30);
}

}  // namespace
}  // namespace orvessa
