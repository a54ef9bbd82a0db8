/*
 * Turns the actions of a player into injected input events and runs frames so that the panel
 * reacts to them. Places are resolved to screen pixels through the panel, and the last position of
 * each pointer is remembered for its release. Nearly every action ends in Frame, which also
 * records the counts and allocations of that step. On destruction the failures of the engine's
 * panels are compared with the expected number.
 */
#include "support/engine/panel_tester.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/ui/controls/label.h"
#include "engine/ui/style_sheet.h"
#include "runtime/text.h"
#include "support/engine/own_allocations.h"

namespace engine::ui {

using Kind = InputEvent::Kind;

PanelTester::PanelTester(Vec2 size, Graphics graphics)
    : ownEngine(std::make_unique<Engine>(EngineOptions{graphics, static_cast<int>(size.x), static_cast<int>(size.y)})),
      ownPanel(ownEngine->panels.Open(0)),
      panel(ownPanel) {}

// Starts from the failures already counted, so that earlier ones are not blamed on this tester.
PanelTester::PanelTester(const Ref<Panel>& panel) : panel(panel), expectedFailures(GetEngine().panels.Failures()) {}

PanelTester::~PanelTester() {
  // The panel closes before the comparison, so callbacks that throw while it closes count as well.
  ownPanel.Reset();
  EXPECT_EQ(GetEngine().panels.Failures(), expectedFailures) << "callbacks that threw; the log has them";
}

std::string PanelTester::Text(std::string_view selector) const { return Get(selector)->Find<TextElement>()->Text(); }

std::shared_ptr<const StyleSheet> PanelTester::AddSheet(std::string_view text) {
  const auto sheet = StyleSheet::Parse(text, "test.css");
  Root()->AddSheet(sheet);
  return sheet;
}

void PanelTester::Frame(double seconds) {
  // Created right before the step, so that it counts little besides what the step allocates.
  const OwnAllocations allocations;
  GetEngine().Step(seconds);
  numbers = {GetEngine().panels.Counts(), static_cast<int>(allocations.Count())};
}

void PanelTester::Wait(double seconds) {
  // Subtracting frame times leaves rounding residue, which would otherwise cost an extra frame.
  // Waiting 0.04 runs frames of 0.016, 0.016 and 0.008; zero or less runs none.
  constexpr double Nothing = 1e-12;
  for (; seconds > Nothing; seconds -= FrameSeconds) Frame(std::min(seconds, FrameSeconds));
}

Vec2 PanelTester::PixelsOf(const Place& place) const {
  const Vec2 point = place.selector.empty() ? place.point : Get(place.selector)->PanelRect().Center();
  if (std::isnan(point.x)) throw InvalidOperationError("The element has no place yet: run a frame first");
  return panel->ToScreen(point);
}

void PanelTester::Inject(Kind kind, int pointer, const Place& place, int button) {
  // If the place cannot be resolved, this throws before the position changes or an event is sent.
  positions.at(pointer) = PixelsOf(place);
  GetEngine().input.Inject({.kind = kind, .pointer = pointer, .button = button, .position = positions[pointer]});
}

void PanelTester::Press(const Place& place, int finger) {
  Inject(Kind::Press, FirstTouchPointer + finger, place);
  Frame();
}

void PanelTester::Move(const Place& place, int finger) {
  Inject(Kind::Move, FirstTouchPointer + finger, place);
  Frame();
}

void PanelTester::Release(int finger) {
  const int pointer = FirstTouchPointer + finger;
  GetEngine().input.Inject({.kind = Kind::Release, .pointer = pointer, .position = positions.at(pointer)});
  Frame();
}

void PanelTester::Tap(const Place& place, int finger) {
  Press(place, finger);
  Release(finger);
}

void PanelTester::Drag(const Place& from, const Place& to, int frames, int finger) {
  // Both ends are fixed before the press, so elements that move during the drag do not bend its
  // path. From 0 to 80 in 8 frames the finger stops at 10, 20 and so on, and the last move lands
  // exactly on the end.
  const Vec2 start = panel->FromScreen(PixelsOf(from)), end = panel->FromScreen(PixelsOf(to));
  Press(start, finger);
  for (int i = 1; i <= frames; ++i)
    Move(start + (end - start) * (static_cast<float>(i) / static_cast<float>(frames)), finger);
  Release(finger);
}

void PanelTester::MoveMouse(const Place& place) {
  Inject(Kind::Move, MousePointer, place);
  Frame();
}

void PanelTester::Wheel(const Place& place, float notches) {
  GetEngine().input.Inject({.kind = Kind::Wheel, .position = PixelsOf(place), .wheel = {0, notches}});
  Frame();
}

void PanelTester::Type(std::string_view text) {
  // Splits by grapheme, not by byte, so a letter of several bytes arrives whole in one event.
  for (std::string_view sign : Graphemes(text)) {
    GetEngine().input.Inject({.kind = Kind::Text, .text = std::string(sign)});
    Frame();
  }
}

void PanelTester::PressKey(Key key, const Modifiers& modifiers) {
  // Both events reach the same frame, so the key is not held across frames.
  for (Kind kind : {Kind::KeyDown, Kind::KeyUp}) {
    GetEngine().input.Inject(
        {.kind = kind, .key = key, .shift = modifiers.shift, .control = modifiers.control, .alt = modifiers.alt});
  }
  Frame();
}

}  // namespace engine::ui
