/*
 * Checks the elements that paint themselves by looking at the vertices they leave in a draw list
 * and at how often they repaint. Glyph figures are drawn straight into a list, while spinners,
 * overlays, rings and notices live in a panel that is advanced by frames. Counting paints and
 * allocations matters as much as the picture, since these elements animate constantly and should
 * rest when nothing visible changes.
 */
#include <gmock/gmock.h>

#include <set>

#include "settings/sound/game_audio_settings.h"
#include "support/engine/panel_tester.h"
#include "ui/toolkit/decoration_layer.h"
#include "ui/toolkit/glyph_figures.h"
#include "ui/toolkit/overlays/exp_ring.h"
#include "ui/toolkit/overlays/toolkit_auto_use_effect.h"
#include "ui/toolkit/overlays/toolkit_cooldown_clock.h"
#include "ui/toolkit/overlays/toolkit_toggle_sheen.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "ui/toolkit/toolkit_notice.h"
#include "ui/toolkit/toolkit_spinner.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr Color Sand{0.8f, 0.6f, 0.4f, 1};

// Needs no panel. The default area is twice as wide as high, so a figure that fills the whole area
// instead of the middle square is noticed.
DrawList Figure(std::string_view kind, Rect area = {0, 0, 200, 100}, bool monochrome = false) {
  DrawList list;
  Painter painter(list, 1);
  DrawGlyphFigure(painter, area, kind, Sand, monochrome);
  return list;
}

std::vector<float> ShapeOf(const DrawList& list) {
  std::vector<float> shape;
  for (const DrawVertex& vertex : list.Vertices()) shape.insert(shape.end(), {vertex.position.x, vertex.position.y});
  return shape;
}

// Returns the colours of a list without their alpha, which soft edges change.
std::set<std::uint32_t> ColorsOf(const DrawList& list) {
  std::set<std::uint32_t> colors;
  for (const DrawVertex& vertex : list.Vertices()) colors.insert(vertex.color | 0xff000000);
  return colors;
}

// Touching edges count as inside.
bool LiesIn(const Rect& inner, const Rect& outer) {
  return inner.x >= outer.x && inner.y >= outer.y && inner.MaxX() <= outer.MaxX() && inner.MaxY() <= outer.MaxY();
}

TEST(GlyphFigures, EveryKindHasAFigureInTheMiddleSquareThatCanBeOfOneColour) {
  // An empty kind yields the figure for unknown names, which serves as the measure below: "Bag"
  // with a capital draws the same, so names are case-sensitive, and a supported kind must draw
  // something else.
  const std::vector<float> unknown = ShapeOf(Figure(""));
  EXPECT_EQ(ShapeOf(Figure("Bag")), unknown);
  EXPECT_THAT(ToolkitGlyph::SupportedKinds(),
              testing::AllOf(testing::SizeIs(57), testing::Not(testing::Contains("list"))));
  for (const std::string_view kind : ToolkitGlyph::SupportedKinds()) {
    SCOPED_TRACE(kind);
    const DrawList figure = Figure(kind, {0, 0, 200, 100}, true);
    EXPECT_NE(ShapeOf(figure), unknown);
    // The largest centred square in 200 by 100 has the side 100 and begins at x = 50.
    EXPECT_TRUE(LiesIn(figure.Extent(), {50, 0, 100, 100}));
    EXPECT_THAT(ColorsOf(figure), testing::ElementsAre(Pack(Sand)));
    EXPECT_TRUE(Figure(kind, {0, 0, 0, 40}).IsEmpty());
  }
  // Without the monochrome flag a figure may ignore the given colour, as this one does with its
  // own green, or add a second one.
  EXPECT_THAT(ColorsOf(Figure("auto-farm-active")), testing::ElementsAre(Pack({0.45f, 0.9f, 0.53f, 1})));
  EXPECT_THAT(ColorsOf(Figure("fire")), testing::SizeIs(2));
}

class DrawnElements : public testing::Test {
 protected:
  DrawnElements() {
    player.Root()->AddSheet(player.GetEngine().panels.LoadSheet("MobileInterface/DefaultRuntimeTheme"));
    cell->Set(style::Width, 60).Set(style::Height, 40);
  }

  // Adds up the paints of all frames that start within the given time, so even a very short time
  // runs one frame.
  int PaintsIn(double seconds) {
    int paints = 0;
    for (double passed = 0; passed < seconds; passed += PanelTester::FrameSeconds) {
      player.Frame();
      paints += player.Counts().painted;
    }
    return paints;
  }
  const DrawList& Picture() const { return player.GetPanel()->Picture(); }

  PanelTester player;
  Ref<Element> cell = player.Root()->Add();
};

// The turning is a change of the rotate style, which moves the finished picture and so needs no
// painting. Hidden, the angle must stand still.
TEST_F(DrawnElements, TheSpinnerTurnsWithoutPaintingAndOnlyWhileItIsSeen) {
  const auto spinner = cell->Add<ToolkitSpinner>();
  player.Frame();
  EXPECT_EQ(PaintsIn(0.2), 0);
  EXPECT_EQ(player.Counts().allocations, 0);
  const float angle = spinner->Inline(style::Rotate).value_or(0);
  EXPECT_GT(angle, 0);
  cell->Show(false);
  // One frame lets the spinner notice that it is hidden before its angle is noted.
  player.Frame();
  const auto hidden = spinner->Inline(style::Rotate);
  player.Wait(0.2);
  EXPECT_EQ(spinner->Inline(style::Rotate), hidden);
}

TEST_F(DrawnElements, LoopingOverlaysStayInTheirCellAndRestWhenTheyAreOff) {
  bool active = true;
  cell->Add<ToolkitToggleSheen>([&] { return active; });
  cell->Add<ToolkitAutoUseEffect>([&] { return active; });
  // 40 steps of 0.07 cover 2.8 seconds of the loops. The cell is 60 by 40, and the allowed area
  // leaves 2 on each side for soft edges. These steps also serve as warm-up before allocations are
  // counted.
  for (int step = 0; step < 40; ++step) {
    player.Frame(0.07);
    ASSERT_FALSE(Picture().IsEmpty());
    ASSERT_TRUE(LiesIn(Picture().Extent(), {-2, -2, 64, 44})) << step;
  }
  for (int step = 0; step < 10; ++step) {
    player.Frame(0.07);
    EXPECT_EQ(player.Counts().allocations, 0) << step;
  }
  active = false;
  player.Wait(0.1);
  EXPECT_TRUE(Picture().IsEmpty());
  EXPECT_EQ(PaintsIn(0.3), 0);
}

TEST_F(DrawnElements, TheCooldownClockPaintsForHalfDegreesAndGlowsOnceAtItsEnd) {
  const auto clock = cell->Add<ToolkitCooldownClock>();
  player.Frame();
  // The clock redraws when the number of half degrees changes, 720 for a full turn. 0.5002 gives
  // 360.1 and stays at step 360, while 0.502 gives 361.4 and moves to 361. The value 1.2 is held
  // at 1, so the following 1 paints nothing.
  const std::pair<float, int> steps[] = {{0, 0},    {0.5f / 720, 0}, {1.2f, 1},  {1, 0},
                                         {0.5f, 1}, {0.5002f, 0},    {0.502f, 1}};
  for (const auto& [left, paints] : steps) {
    clock->Show(left);
    EXPECT_EQ(PaintsIn(0.1), paints) << left;
  }
  // A value below 0 ends the cooldown. The glow is still there after 1 second and gone after 1.2,
  // and then painting stops.
  clock->Show(-0.5f);
  player.Wait(1);
  EXPECT_FALSE(Picture().IsEmpty());
  player.Wait(0.2);
  EXPECT_TRUE(Picture().IsEmpty());
  EXPECT_EQ(PaintsIn(0.3), 0);
}

TEST_F(DrawnElements, TheExperienceRingIgnoresTinyChanges) {
  const auto ring = cell->Add<ExpRing>();
  player.Frame();
  // A change of 0.0004 is ignored and one of 0.0016 is painted. The value 7 is held at 1, so a
  // following 1 changes nothing, and 0 leaves an empty picture.
  for (const auto& [share, paints] : {std::pair(0.5f, 1), {0.5004f, 0}, {0.502f, 1}, {7.f, 1}, {1.f, 0}, {0.f, 1}}) {
    ring->SetValue(share);
    EXPECT_EQ(PaintsIn(0.05), paints) << share;
  }
  EXPECT_TRUE(Picture().IsEmpty());
}

TEST_F(DrawnElements, SurfacesFollowTheOpacitySettingAndTooltipsDoNot) {
  const Ref<Element> root = player.Root(), window = ToolkitUI::Box(root, "window modal-shell");
  const Ref<Element> tooltip = ToolkitUI::Box(root, "tooltip glass");
  const auto alpha = [&](const Ref<Element>& surface) { return surface->Resolved(style::BackgroundColor).a; };
  const auto pass = [&](float factor) {
    ToolkitDecoration::SetSurfaceOpacity(root, factor, false);
    player.Frame();
  };
  // The factor 0.3 is raised to 0.55 for the window, while the tooltip stays opaque.
  pass(0.3f);
  EXPECT_FLOAT_EQ(alpha(window), 0.55f);
  EXPECT_FLOAT_EQ(alpha(tooltip), 1);

  player.AddSheet(".faint { --surface-color: rgba(0, 0, 0, 0.5); }");
  window->AddClass("faint");
  player.Frame();
  // The factor multiplies the alpha of the style sheet's colour: 0.5 * 0.55 = 0.275.
  EXPECT_NEAR(alpha(window), 0.275f, 0.01f);

  // A steady factor does no work, until a new surface is decorated.
  const Ref<Element> late = ToolkitUI::Box(window, "glass");
  // 0.3 already counted as 0.55, so this pass finds the same factor and skips the new surface,
  // whose alpha stays 0.
  pass(0.55f);
  EXPECT_EQ(alpha(late), 0);
  // Decorating the window makes the next pass do its work again. Doing it twice must still leave a
  // single layer, as the first child.
  for (int i = 0; i < 2; ++i) ToolkitDecoration::Surface(window, "ornate");
  pass(0.55f);
  EXPECT_FLOAT_EQ(alpha(late), 0.55f);
  ASSERT_EQ(window->FindAll<DecorationLayer>().size(), 1u);
  EXPECT_EQ(RefAs<DecorationLayer>(window->Child(0))->Kind(), "game-window");
}

TEST_F(DrawnElements, TheSheenOfARoundButtonIsCutToItsCircle) {
  cell->Set(style::Width, 40);
  ToolkitDecoration::Control(cell, true);
  player.Frame();
  ASSERT_FALSE(Picture().IsEmpty());
  // The button is 40 wide and high, so its centre is (20, 20). The limit of 19 keeps the sheen one
  // unit inside the edge, and the 0.01 allows for rounding.
  for (const DrawVertex& vertex : Picture().Vertices()) EXPECT_LE(glm::distance(vertex.position, {20, 20}), 19.01f);
}

class Notice : public DrawnElements {
 protected:
  float CardHeight() const { return card->Inline(style::Translate)->y.value; }

  // The notice is built before the card, which is looked up inside it.
  Ref<ToolkitNotice> notice = player.Root()->Insert(0, Make<ToolkitNotice>());
  Ref<Element> card = notice->Find("#auth-notice-card");
};

TEST_F(Notice, StaysForTenSecondsAfterTheLastMessage) {
  // A message of blanks shows nothing and does not raise the index, which is 1 after the first
  // real message.
  notice->Show(" \n");
  EXPECT_FALSE(notice->Visible());
  notice->Show(" first ");
  EXPECT_EQ(notice->Text(), "first");
  EXPECT_EQ(notice->Index(), 1);
  EXPECT_FLOAT_EQ(CardHeight(), -150);
  player.Wait(3);
  notice->Show("second");
  player.Wait(0.1);
  // The card is already in place, so the second message does not drop in from -150 again but makes
  // the card swell for a moment.
  EXPECT_EQ(CardHeight(), 0);
  EXPECT_GT(card->Inline(style::Scale)->x, 1);
  player.Wait(9.8);
  EXPECT_TRUE(notice->Visible());
  // 0.1 + 9.8 seconds have passed since the second message, which leaves 0.1 of 10, or 1 percent
  // of the bar.
  EXPECT_NEAR(notice->Find(".toolkit-notice-timer-fill")->Inline(style::Width)->value, 1, 0.5);
  EXPECT_EQ(player.Counts().allocations, 0);
  player.Wait(0.2);
  // Visible turns false as soon as the time is up, while the element itself stays shown until it
  // has left.
  EXPECT_FALSE(notice->Visible());
  EXPECT_TRUE(notice->IsVisible());
  player.Wait(0.4);
  EXPECT_FALSE(notice->IsVisible());
}

TEST_F(Notice, LeavesAtAPressAndComesBackFromAbove) {
  int sounds = 0;
  const Subscription sound = GameAudioSettings::InterfaceClicked().Subscribe([&] { ++sounds; });
  notice->Show("first");
  player.Wait(1);
  player.Tap(card);
  // The second tap meets a card that is already leaving, so it must not sound again.
  player.Tap(card);
  EXPECT_FALSE(notice->Visible());
  EXPECT_EQ(sounds, 1);
  notice->Show("second");
  EXPECT_FLOAT_EQ(CardHeight(), -150);
  player.Wait(1);
  EXPECT_TRUE(notice->Visible());
}

}  // namespace
}  // namespace orvessa
