/*
 * Drives the moving background of the sign-in screen by hand and checks where its layers end up. A
 * helper builds a panel, a host element and the background in that order, then advances the
 * background in small ticks, while frames of the panel are run separately for layout and input.
 * The tests read the layers' inline offsets to learn how far the pointer tilts the picture, and
 * also cover wrapping, allocations, clean-up and real pixels.
 */
#include "ui/auth/auth_parallax_background.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/render/display.h"
#include "runtime/resources.h"
#include "support/allocations.h"
#include "support/await.h"
#include "support/engine/panel_tester.h"
#include "support/engine/pictures.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

// The frame at the end lays the host out, so it has a size before a background is built on it.
Ref<Element> AddHost(PanelTester& ui) {
  const Ref<Element> host = ui.Root()->Add();
  host->Set(style::FlexGrow, 1);
  ui.Frame();
  return host;
}

struct Screen {
  explicit Screen(Vec2 size = {1448, 1086}, Graphics graphics = Graphics::None) : ui(size, graphics) { ui.Frame(); }

  // Only ticks the background; the panel gets no frame. The steps are 0.05 because a single tick
  // adds no more than that, and rounding turns 6.5 seconds into exactly 130 steps.
  void Run(double seconds) {
    for (int i = 0; i < std::lround(seconds / 0.05); ++i) background.Tick(0.05, true);
  }
  Vec2 OffsetOf(std::string_view layer) const {
    const Offset offset = *ui.Get(layer)->Inline(style::Translate);
    return {offset.x.value, offset.y.value};
  }
  /// How far the pointer makes the picture lean, from -1 to 1: what remains of the sky's shift without its own sway.
  float Lean() const {
    // Undoes the sky's shift, x = 14 sin(0.075 t) - 15 (lean + 0.35 sin(0.14 t)). At t = 0 both
    // sines vanish, so a shift of -15 means a lean of 1. The factors must match those of the
    // background, or the sway would pass for a lean.
    const double t = background.Elapsed();
    return float((14 * std::sin(0.075 * t) - OffsetOf("#parallax-sky").x) / 15 - 0.35 * std::sin(0.14 * t));
  }

  // The order matters: the host is added to the panel, and the background is built on the host.
  PanelTester ui;
  Ref<Element> host = AddHost(ui);
  AuthParallaxBackground background{host, ui.Root()};
};

// The stage keeps the 4:3 shape of 1448 by 1086 and is centred. A width of 2896 asks for a height
// of 2172, so the top lies at (1086 - 2172) / 2 = -543.
TEST(AuthParallaxBackground, TheStageCoversItsHostAndFollowsItsSize) {
  Screen screen;
  const Ref<Element> stage = screen.ui.Get("#parallax-stage");
  EXPECT_EQ(stage->PanelRect(), (Rect{0, 0, 1448, 1086}));
  screen.host->Set(style::Width, 2896);
  screen.ui.Frame();
  EXPECT_EQ(stage->PanelRect(), (Rect{0, -543, 2896, 2172}));
  // A host without width leaves the stage as it was, and a tap meanwhile must not tilt the
  // picture; dividing by that width would give no usable position.
  screen.host->Set(style::Width, 0);
  screen.ui.Frame();
  screen.ui.Tap({5, 5});
  screen.Run(3);
  EXPECT_EQ(stage->PanelRect(), (Rect{0, -543, 2896, 2172}));
  EXPECT_NEAR(screen.Lean(), 0, 1e-3);
}

TEST(AuthParallaxBackground, ATouchSteersForSevenSecondsAndAMouseWhileItHovers) {
  Screen screen;
  screen.ui.Tap({1, 1});
  screen.Run(6.5);
  EXPECT_NEAR(screen.Lean(), -1, 0.01);
  screen.Run(12);
  EXPECT_NEAR(screen.Lean(), 0, 0.01);

  // 1086 is three quarters of 1448, which gives a lean of 2 * 0.75 - 1 = 0.5. The press and
  // release must not put the mouse under the seven-second rule for touches, so the lean still
  // holds after 20 seconds.
  for (const auto kind : {InputEvent::Kind::Move, InputEvent::Kind::Press, InputEvent::Kind::Release}) {
    screen.ui.Inject(kind, MousePointer, {1086, 100});
    screen.ui.Frame();
  }
  screen.Run(20);
  EXPECT_NEAR(screen.Lean(), 0.5, 0.01);

  const double before = screen.background.Elapsed();
  // This tick and the next add 0.05 together, so an hour's gap cannot make the layers jump.
  // Afterwards the lean runs back to 0 although the mouse has not moved.
  screen.background.Tick(0.02, false);
  EXPECT_NEAR(screen.Lean(), 0.5, 0.01);
  screen.background.Tick(3600, true);
  EXPECT_NEAR(screen.background.Elapsed() - before, 0.05, 1e-6);
  screen.Run(3);
  EXPECT_NEAR(screen.Lean(), 0, 0.01);
}

TEST(AuthParallaxBackground, BirdsAndWispsComeBackFromBeyondTheOtherEdge) {
  Screen screen;
  // A reference to the live wisps, so the loop has to copy the first one before each step to
  // compare.
  const auto& wisps = screen.ui.Get<ParallaxAir>("#parallax-air")->Wisps();
  int birdReturns = 0, wispReturns = 0;
  for (int frame = 0; frame < 1200; ++frame) {
    const float birdWas = screen.OffsetOf("#parallax-bird-5").x;
    const ParallaxAir::Wisp wispWas = wisps[0];
    screen.Run(0.05);
    // Bird and wisp drift to the left, so a growing x means that one was put back. The bird must
    // have been fully out at the left and return beyond the right edge at 1448. The 1200 steps
    // cover 60 seconds, in which this bird returns twice.
    if (const float x = screen.OffsetOf("#parallax-bird-5").x; x > birdWas) {
      ++birdReturns;
      EXPECT_LT(birdWas, -71);
      EXPECT_GT(x, 1448);
    }
    if (wisps[0].x > wispWas.x) {
      ++wispReturns;
      // The wisp's own length decides when it is out of sight, and it returns between 1448 and
      // 1608.
      EXPECT_LT(wispWas.x, 8 - wispWas.length);
      EXPECT_NEAR(wisps[0].x, 1528, 80);
    }
  }
  EXPECT_EQ(birdReturns, 2);
  EXPECT_GT(wispReturns, 0);
}

TEST(AuthParallaxBackground, AFrameAllocatesNothing) {
  Screen screen({1280, 720});
  const auto allocationsOf = [&](int frames) {
    int count = 0;
    for (int i = 0; i < frames; ++i) {
      // Counts the tick alone; the panel's frame reports its own number, and both are added.
      const support::Allocations ticking;
      screen.Run(0.05);
      count += int(ticking.Count());
      screen.ui.Frame();
      count += screen.ui.Counts().allocations;
    }
    return count;
  };
  // The first three frames may allocate, so they are run without a check.
  allocationsOf(3);
  EXPECT_EQ(allocationsOf(1000), 0);
}

TEST(AuthParallaxBackground, NothingStaysAfterDisposingOrAfterAMissingPicture) {
  PanelTester ui;
  const Ref<Element> host = AddHost(ui);
  const auto objects = LiveObjectCount();
  AuthParallaxBackground background(host, ui.Root());
  // A second Dispose, a tick and a tap afterwards must all do nothing, so the elapsed time stays
  // at 0.
  background.Dispose();
  background.Dispose();
  background.Tick(0.02, true);
  ui.Tap({5, 5});
  EXPECT_EQ(background.Elapsed(), 0);
  EXPECT_EQ(LiveObjectCount(), objects);

  // The resource folder is a global setting, so the old path is kept and restored once the
  // constructor has thrown. The object count afterwards shows that the half-built background took
  // its elements with it.
  const FilePath resources = ResourceFolder();
  const support::TempFolder folder;
  std::filesystem::create_directories(folder.Path() / parallax::Folder);
  std::filesystem::copy(resources / parallax::Folder, folder.Path() / parallax::Folder);
  std::filesystem::remove(folder.Path() / parallax::Folder / "frame-top.png");
  SetResourceFolder(folder.Path());
  EXPECT_THAT(support::Thrown([&] { AuthParallaxBackground broken(host, ui.Root()); }),
              testing::EndsWith("Missing authentication parallax layer: frame-top"));
  SetResourceFolder(resources);
  EXPECT_EQ(LiveObjectCount(), objects);
}

TEST(AuthParallaxBackground, TheHarbourFillsScreensOfEveryShape) {
  Screen screen({800, 360}, Graphics::Offscreen);
  // The host is magenta, so a gap in the picture shows up as a red value of 255 where less than
  // 100 is expected.
  screen.host->Set(style::BackgroundColor, Color{1, 0, 1, 1});
  for (const glm::ivec2& size : {glm::ivec2(800, 360), {1280, 720}, {2400, 1080}, {1024, 768}}) {
    screen.ui.GetEngine().display.Resize(size.x, size.y);
    // Widths of 800 and 2400 put the pointer at the left edge, 1280 and 1024 at the right. The
    // layers are then shifted as far as they go, which is where an edge would be uncovered first.
    screen.ui.MoveMouse(Vec2(size.x % 800 == 0 ? 1 : size.x - 1));
    screen.Run(4);
    screen.ui.Frame();
    const Bitmap picture = KeepPicture("harbour-" + std::to_string(size.x) + "x" + std::to_string(size.y));
    for (const int x : {0, size.x / 2, size.x - 1}) {
      for (const int y : {0, size.y - 1})
        EXPECT_LT(PixelAt(picture, x, y).r, 100) << "the host shows at " << x << ", " << y;
    }
    // The height is offset by a share of the width, because on wide screens the stage grows with
    // the width. For 1280 by 720 the point is (793, 318).
    const Pixel afterglow = PixelAt(picture, size.x * 62 / 100, size.y / 2 - size.x / 30);
    EXPECT_GT(afterglow.r, afterglow.b + 60);
  }
}

}  // namespace
}  // namespace orvessa
