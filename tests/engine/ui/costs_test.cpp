/*
 * Sets upper bounds on the work of a frame for three typical loads: a HUD, a long window and a
 * long list. Each test changes one thing, runs a frame and reads the panel's counters, so work
 * that is done without need shows up as a number.
 */
#include <gtest/gtest.h>

#include "support/allocations.h"
#include "support/engine/panel_loads.h"

namespace engine::ui {
namespace {

class Costs : public testing::Test {
 protected:
  void ExpectNoLayout() const { EXPECT_EQ(counts.measured + counts.arranged, 0); }
  void ExpectOnlyComposing(int panels) const {
    ExpectNoLayout();
    EXPECT_EQ(counts.restyled, 0);
    EXPECT_EQ(counts.painted, 0);
    EXPECT_EQ(counts.allocations, 0);
    EXPECT_EQ(counts.composed, panels);
  }

  PanelTester ui{LoadScreen};
  // Refers to the tester above, which therefore has to be declared first.
  const PanelTester::Numbers& counts = ui.Counts();
};

TEST_F(Costs, OfAHud) {
  HudLoad hud(ui);
  ui.MoveMouse({50, 50});
  ui.Wait(0.1);
  EXPECT_GT(counts.vertices, 0);
  // Nothing has changed, so the frame keeps the picture it has, vertices included.
  EXPECT_EQ(counts.rounds, 0);
  ExpectOnlyComposing(0);

  const support::Allocations ofWriting;
  hud.Animate();
  EXPECT_EQ(ofWriting.Count(), 0);
  ui.Frame();
  ExpectOnlyComposing(1);
  EXPECT_EQ(counts.drawCalls, 1);

  hud.Arrange();
  ui.Frame();
  EXPECT_GT(counts.arranged, 0);
  EXPECT_LE(counts.rounds, 3);
}

TEST_F(Costs, OfALongWindow) {
  constexpr int RowsInView = 13, AroundTheRows = 10;
  WindowLoad window(ui);
  ui.Frame();
  EXPECT_LE(counts.painted, RowsInView * WindowLoad::ElementsPerRow + AroundTheRows);
  EXPECT_LT(counts.stylesMade, 50);

  window.ChangeText();
  ui.Frame();
  EXPECT_EQ(counts.painted, 1);
  EXPECT_LT(counts.measured + counts.arranged, 20);

  window.ScrollByRow();
  ui.Frame();
  ExpectNoLayout();
  EXPECT_GT(counts.painted, 0);
  // Scrolling by a row may paint two rows at most, not the whole view again.
  EXPECT_LE(counts.painted, 2 * WindowLoad::ElementsPerRow);
}

TEST_F(Costs, OfALongList) {
  ListLoad list(ui);
  ui.Frame();
  // The first frame makes the rows; paging then has to reuse them.
  const int made = list.rowsMade;
  for (int page = 0; page < 3; ++page) {
    list.ScrollByPage();
    ui.Frame();
    EXPECT_GT(counts.painted, 0);
  }
  EXPECT_EQ(list.rowsMade, made);
}

}  // namespace
}  // namespace engine::ui
