/*
 * Turns one finger, or the mouse, into a stick value of length 0 to 1, and limits how often and
 * how far a move is requested. ReadInput captures a finger that goes down inside the area and
 * follows it even outside, until it is lifted.
 */
#include "controls/movement/mobile_joystick.h"

#include "engine/input/input.h"
#include "runtime/numbers.h"
#include "ui/toolkit/mobile_ui_theme.h"

namespace orvessa {
namespace {

constexpr float KnobSize = 0.38f, KnobTravel = 0.28f;  // of the area's width
constexpr Color PadColor{0.12f, 0.14f, 0.17f, 0.65f}, KnobColor{0.8f, 0.83f, 0.86f, 0.9f};
constexpr double MinimumTargetDistanceMetres = 1.5, MaximumTargetDistanceMetres = 20, TargetHorizonSeconds = 1;

}  // namespace

bool MobileJoystick::Begin(int id, Vec2 point, const Rect& area) {
  if (Captured() || !area.Contains(point)) return false;
  finger = id;
  Move(id, point, area);
  return true;
}

void MobileJoystick::Move(int id, Vec2 point, const Rect& area) {
  if (!OwnsFinger(id)) return;
  if (area.IsEmpty()) return Reset();
  // Screen points run downwards, so y is flipped to make up positive. At a distance of width times
  // radius the length is 1; twice that is cut back to 1, and below the dead zone the value is
  // zero.
  const Vec2 way = (point - area.Center()) * Vec2(1, -1) / (area.width * radius);
  const float length = glm::length(way);
  value = length < deadZone ? Vec2(0) : way / std::max(length, 1.f);
}

void MobileJoystick::ReadInput(const Input& input, const Rect& area, float screenHeight) {
  const auto fromTop = [screenHeight](Vec2 point) { return Vec2(point.x, screenHeight - point.y); };
  // The stick is released when its finger is no longer down, even if it was lifted in a frame without a call.
  bool held = false;
  const auto follow = [&](int id, Vec2 point, bool began) {
    if (began) Begin(id, fromTop(point), area);
    // Called for every finger, as Move ignores those that do not own the stick.
    Move(id, fromTop(point), area);
    held |= OwnsFinger(id);
  };
  for (const Touch& touch : input.Touches()) {
    if (touch.phase != TouchPhase::Ended && touch.phase != TouchPhase::Cancelled)
      follow(touch.finger, touch.position, touch.phase == TouchPhase::Began);
  }
  // The mouse counts only without touches, so the two cannot compete.
  if (input.Touches().empty() && input.Held(Key::MouseLeft))
    follow(MousePointer, input.Pointer(), input.Pressed(Key::MouseLeft));
  if (!held) Reset();
}

void MobileJoystick::Draw(const Rect& area) const {
  const float side = KnobSize * area.width;
  const Vec2 corner = area.Center() + value * Vec2(1, -1) * KnobTravel * area.width - side / 2;
  const Rect knob{corner.x, corner.y, side, side};
  if (MobileUITheme::Texture("joystick") && MobileUITheme::Texture("knob")) {
    MobileUITheme::Icon(area, "joystick");
    MobileUITheme::Icon(knob, "knob");
    return;
  }
  MobileUITheme::Rounded(area, PadColor, area.width / 2);
  MobileUITheme::Rounded(knob, KnobColor, side / 2);
}

bool JoystickMovementIntent::Due(double now, bool moving) {
  if (!moving) Reset();
  if (!moving || now < nextRequest) return false;
  // Counted from now, not from the time that was due, so a long frame causes no burst of requests.
  nextRequest = now + RequestIntervalSeconds;
  return true;
}

float JoystickMovementIntent::TargetDistanceMetres(double metresPerSecond) {
  if (!std::isfinite(metresPerSecond) || metresPerSecond < 0) throw RangeError("That is no speed", "metresPerSecond");
  // One second of travel within limits: 5 m/s gives 5 m, standing still 1.5 m and 30 m/s 20 m.
  return float(Clamp(metresPerSecond * TargetHorizonSeconds, MinimumTargetDistanceMetres, MaximumTargetDistanceMetres));
}

}  // namespace orvessa
