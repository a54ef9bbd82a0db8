/*
 * Renders panels off screen and compares pixels, which covers what draw lists alone cannot show:
 * stacking, rounded borders and glyphs after the font atlas has changed.
 */
#include <gtest/gtest.h>

#include "engine/draw/fonts.h"
#include "engine/ui/controls/label.h"
#include "support/engine/panel_tester.h"
#include "support/engine/pictures.h"

namespace engine::ui {
namespace {

TEST(PanelDrawing, HigherPanelsCoverLowerOnesAndBoxesHaveBorderAndCorners) {
  PanelTester ui({100, 100}, Graphics::Offscreen);
  ui.AddSheet(
      ".box { width: 60; height: 40; border-width: 4; border-radius: 16; border-color: #00ff00;"
      "       background-color: #ff0000 }");
  ui.Root()->Add()->AddClass("box");
  // Opened later but with a lower order, so it must still end up beneath the box.
  const Owned<Panel> below = ui.GetEngine().panels.Open(-1);
  below->Root()->Set(style::BackgroundColor, {0, 0, 1});
  ui.Frame();
  const Bitmap screen = ScreenBitmap();
  EXPECT_THAT(PixelAt(screen, 30, 20), IsAbout({255, 0, 0}));
  EXPECT_THAT(PixelAt(screen, 30, 1), IsAbout({0, 255, 0}));
  // The corner's circle has its centre at (16, 16) and a radius of 16; this pixel is about 20 away
  // from it, so the lower panel shows through.
  EXPECT_THAT(PixelAt(screen, 1, 1), IsAbout({0, 0, 255}));
  EXPECT_THAT(PixelAt(screen, 30, 40), IsAbout({0, 0, 255}));
}

TEST(PanelDrawing, TextThatStandsStillOutlivesARebuiltAtlas) {
  PanelTester ui({100, 40}, Graphics::Offscreen);
  ui.Frame();
  const Bitmap empty = ScreenBitmap();
  ui.Root()->Add<Label>("Здоровье");
  ui.Frame();
  const Bitmap before = ScreenBitmap();
  ASSERT_GT(CountDifferences(empty, before), 0);

  Fonts& fonts = ui.GetEngine().fonts;
  const std::uint32_t revision = fonts.Revision();
  // Each size is a new glyph, which fills the atlas until it is rebuilt and the revision changes.
  for (int size = Fonts::MaxPixelSize; fonts.Revision() == revision; --size) fonts.Find(*fonts.Default(), U'Ж', size);
  ui.Frame();
  EXPECT_EQ(CountDifferences(before, ScreenBitmap()), 0);
}

}  // namespace
}  // namespace engine::ui
