/*
 * Drives the immediate-mode Gui with simulated pointers, wheel and keys and checks what its
 * controls answer and draw. A test passes Draw a lambda, which a Drawer component runs in OnGui in
 * the first frame and again in later ones, so captured locals carry state from frame to frame and
 * results back to the test. Input comes after Draw, because a control takes part only in frames
 * that draw it.
 */
#include "engine/gui/gui.h"

#include <gtest/gtest.h>

#include "engine/device/device.h"
#include "engine/draw/fonts.h"
#include "engine/render/texture.h"
#include "engine/scene/component.h"
#include "engine/scene/scene_object.h"
#include "support/engine/panel_tester.h"
#include "support/engine/scripted_services.h"
#include "support/log_lines.h"

namespace engine::gui {
namespace {

class Drawer : public Component {
 public:
  explicit Drawer(std::function<void()> draw) : draw(std::move(draw)) {}
  void OnGui() override { draw(); }

 private:
  std::function<void()> draw;
};

class ImmediateGui : public testing::Test {
 protected:
  static constexpr Rect Spot{100, 100, 100, 40};

  void Draw(std::function<void()> draw) {
    SceneObject::Create("Panel").Add<Drawer>(std::move(draw));
    ui.Frame();
  }
  void Button(Rect rect = Spot) { clicks += gui.Button(rect, "Да", gui.skin.button); }

  ui::PanelTester ui;
  Gui& gui = ui.GetEngine().gui;
  int clicks = 0;
};

TEST_F(ImmediateGui, AButtonAnswersOnlyToAPressThatBeginsAndEndsInside) {
  Draw([&] { Button(); });
  ui.Drag({150, 120}, {150, 200});
  ui.Drag({150, 200}, {150, 120});
  ui.Press({150, 120});
  ui.Inject(InputEvent::Kind::Cancel, 1, {150, 120});
  ui.Frame();
  EXPECT_EQ(clicks, 0);
  ui.Drag({101, 101}, {199, 139});
  // Press and release both arrive before a frame has run, and the tap must still count as the
  // second click.
  for (const auto kind : {InputEvent::Kind::Press, InputEvent::Kind::Release}) ui.Inject(kind, 0, {150, 120});
  ui.Wait(0.1);
  EXPECT_EQ(clicks, 2);
}

TEST_F(ImmediateGui, AControlThatVanishesLosesItsPress) {
  bool shown = true;
  int behind = 0;
  Draw([&] {
    // Drawn first, so it lies under the other button and could inherit the press when that one is
    // gone for a frame.
    behind += gui.Button({0, 0, 400, 400}, "", gui.skin.button);
    if (shown) Button();
  });
  ui.Press({150, 120});
  shown = false;
  ui.Frame();
  shown = true;
  ui.Frame();
  ui.Release();
  EXPECT_EQ(clicks + behind, 0);
  ui.Tap({150, 120});
  EXPECT_EQ(std::pair(clicks, behind), std::pair(1, 0));
}

TEST_F(ImmediateGui, ThePanelBelowHearsNothing) {
  int heard = 0;
  const Ref<ui::Element> below = ui.Root()->Add();
  below->Set(ui::style::FlexGrow, 1);
  below->On<ui::PointerDown>([&] { ++heard; });
  below->On<ui::PointerMove>([&] { ++heard; });
  below->On<ui::PointerUp>([&] { ++heard; });
  below->On<ui::Wheel>([&] { ++heard; });
  Draw([&] {
    gui.Box({50, 50, 200, 200}, gui.skin.box);
    gui.enabled = false;
    Button();
  });
  ui.Tap({150, 120});
  ui.Wheel({60, 60}, 1);
  ui.Press({60, 60});
  ui.Move({500, 60});
  EXPECT_TRUE(gui.Holds(1));
  ui.Release();
  EXPECT_EQ(heard + clicks, 0);
  ui.Drag({500, 60}, {60, 60}, 1);
  EXPECT_EQ(heard, 3) << "its own press it keeps, also under the box";
}

TEST_F(ImmediateGui, WhatThrowsInsideScopesLeavesNothingToTheNext) {
  const support::LogLines log;
  // This panel stays in the scene and throws again in later frames, so its scale, clip and turn
  // would reach the button of the second panel if they outlived the exception.
  Draw([&] {
    gui.scale = 3;
    gui.enabled = false;
    const auto window = gui.Clip({300, 0, 10, 10});
    const auto turned = gui.Turn({5, 5}, 45);
    throw InvalidOperationError("broken panel");
  });
  Draw([&] { Button(); });
  ui.Tap({150, 120});
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(gui.Drawn().Extent(), Spot);
  EXPECT_GT(log.Count("broken panel"), 0);
}

TEST_F(ImmediateGui, ScopesMoveCutAndTurnPressesAndADraggedWindowKeepsItsDrag) {
  Rect window{50, 50, 100, 100};
  std::optional<Vec2> tapped;
  Draw([&] {
    gui.scale = 2;
    const auto inside = gui.Clip(window);
    if (const auto moved = gui.Drag({0, 0, 100, 10})) window.x += moved->x;
    const auto turned = gui.Turn({50, 50}, 90);
    if (const auto at = gui.Tap({50, 40, 100, 20})) tapped = at;
  });
  // At scale 2 the window maps a pixel p to p / 2 - 50, here (50, 110). The turned tap area
  // reaches down to y 150, but the window ends at 100.
  ui.Tap({200, 320});
  EXPECT_FALSE(tapped) << "cut off";
  // Becomes (55, 80) in the window. Turned back by 90 degrees around (50, 50) that is (80, 45),
  // which lies (30, 5) from the corner of the tap area.
  ui.Tap({210, 260});
  EXPECT_LT(glm::distance(tapped.value(), Vec2(30, 5)), 0.01);
  // 200 pixels are 100 units at scale 2, and the clip moving along with the drag must not disturb
  // that.
  ui.Drag({110, 110}, {310, 110});
  EXPECT_NEAR(window.x, 150, 0.01);
}

TEST_F(ImmediateGui, ColumnsAndRowsShareOutTheirRoom) {
  std::vector<Rect> given;
  gui.skin.label.margin = {0, 0, 10, 5};
  Draw([&] {
    EXPECT_THROW(gui.Next(), InvalidOperationError);
    const auto column = gui.Column({10, 10, 200, 300});
    given = {gui.Next()};
    {
      const auto row = gui.Row(30, {0, 40, 0});
      for (int cell = 0; cell < 3; ++cell) given.push_back(gui.Next());
    }
    given.push_back(gui.Next(8));
  });
  // The two free cells share 200 - 40 - 2 * 10 = 140, thus 70 each. The next rows start at 10 + 19
  // + 5 = 34 and 34 + 30 + 5 = 69.
  EXPECT_EQ(given, (std::vector<Rect>{
                       {10, 10, 200, 19}, {10, 34, 70, 30}, {90, 34, 40, 30}, {140, 34, 70, 30}, {10, 69, 200, 8}}));
  Style prose = gui.skin.button;
  prose.wrap = true;
  const Vec2 size = gui.Size("два слова", prose);
  EXPECT_EQ(gui.Height("два слова", prose, size.x), size.y);
  EXPECT_EQ(gui.Height("два слова", prose, size.x - 1), size.y + 19);
}

TEST_F(ImmediateGui, ScrollSliderAndToggle) {
  Vec2 offset(0);
  float value = 0;
  bool on = false;
  Draw([&] {
    gui.Slider({300, 0, 114, 20}, value, 0, 10);
    const auto view = gui.Scroll({0, 0, 200, 100}, {190, 400}, offset);
    gui.Toggle({0, 350, 190, 50}, on, "Сетка", gui.skin.toggle);
  });
  ui.Wheel({50, 50}, -1);
  EXPECT_EQ(offset, Vec2(0, 54));
  ui.Drag({195, 20}, {195, 300});
  EXPECT_EQ(offset, Vec2(0, 300));
  ui.Tap({50, 75});
  EXPECT_TRUE(on);
  ui.Wheel({50, 75}, 1);
  EXPECT_EQ(offset.y, 246) << "the wheel works over a control, too";

  ui.Tap({357, 10});
  EXPECT_NEAR(value, 5, 0.01);
  // The knob travels 100 pixels for a range of 10, so 20 pixels add 2 to the 5, even though the
  // pointer leaves the slider on the way.
  ui.Drag({360, 10}, {380, 200});
  EXPECT_NEAR(value, 7, 0.01);
}

TEST_F(ImmediateGui, AFieldTakesKeysAndTheSoftKeyboard) {
  const auto keyboard = std::make_shared<ScriptedKeyboard>();
  ui.GetEngine().device.keyboard = keyboard;
  std::string text = "м";
  int edits = 0, keys = 0;
  ui.Root()->On<ui::KeyDown>([&] { ++keys; });
  Draw([&] { edits += gui.Field(Spot, text, 4, gui.skin.field); });
  ui.Type("x");
  ui.Tap({190, 120});
  ui.Type("ир");
  ui.PressKey(Key::Home);
  // Only one of the two letters fits into the limit of 4, and Home has put the caret in front.
  keyboard->Type("ээ");
  ui.Frame();
  EXPECT_EQ(text, "эмир");
  ui.PressKey(Key::Enter);
  ui.Type("x");
  EXPECT_EQ(std::pair(edits, keys), std::pair(3, 0));
  EXPECT_EQ(keyboard->state, KeyboardState::Closed);
}

TEST_F(ImmediateGui, NineSlicesKeepTheirCorners) {
  const Owned<Texture> frame = Texture::Create({.width = 16, .height = 16});
  const Style style{.normal = {.picture = {frame}}, .border = {4, 2, 4, 8}};
  Draw([&] { gui.Box(Spot, style); });
  const std::span<const DrawVertex> vertices = gui.Drawn().Vertices();
  // Nine slices of four vertices. Vertex 2 is the inner corner of the first slice, 4 right and 2
  // down; vertex 32 begins the last one, 4 and 8 from the far edges. The v coordinate counts from
  // the bottom: 1 - 2 / 16 = 0.875.
  ASSERT_EQ(vertices.size(), 36u);
  EXPECT_EQ(vertices[2].position, Vec2(104, 102));
  EXPECT_EQ(vertices[2].uv, Vec2(0.25f, 0.875f));
  EXPECT_EQ(vertices[32].position, Vec2(196, 132));
  EXPECT_EQ(vertices[32].uv, Vec2(0.75f, 0.5f));
}

TEST_F(ImmediateGui, TextDrawnBeforeTheAtlasGrewIsPaintedAgain) {
  Fonts& fonts = ui.GetEngine().fonts;
  const std::uint32_t before = fonts.Revision();
  Draw([&] {
    gui.Text(Spot, "a", {});
    // Glyphs this large make the atlas grow, which puts the uv of the letter above out of date.
    gui.Text(Spot, "ЖШЩЮФМДЫWQ", {.fontSize = 500});
  });
  ASSERT_NE(fonts.Revision(), before);
  EXPECT_EQ(gui.Drawn().Vertices()[3].uv, fonts.Find(*fonts.Default(), U'a', 14)->uv.Position());
}

}  // namespace
}  // namespace engine::gui
