#include "controls/targeting/world_taps.h"

#include "controls/movement/mobile_joystick.h"
#include "engine/input/input.h"
#include "ui/presses/presses.h"
#include "ui/shell/interface_document.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

constexpr float TapSlack = 10;  // pixels, at an interface scale of 1
constexpr double LongestTap = 0.6;

}  // namespace

// Returns nullopt unless there is exactly one pointer on the world.
std::optional<WorldTaps::Reading> WorldTaps::OnlyPointer(const MobileJoystick& joystick) const {
  std::optional<Reading> only;
  int count = 0;
  const auto offer = [&](const Reading& reading) {
    if (joystick.OwnsFinger(reading.pointer) || c.document.pointerGate.Owns(reading.pointer)) return;
    if (reading.began && c.camera.IsOverInterface(reading.position)) return;
    only = reading;
    ++count;
  };
  const Input& input = c.engine.input;
  for (const Touch& touch : input.Touches()) {
    if (touch.phase != TouchPhase::Cancelled)
      offer({touch.finger, touch.position, touch.phase == TouchPhase::Began, touch.phase == TouchPhase::Ended});
  }
  if (input.Touches().empty())
    offer({MousePointer, input.Pointer(), input.Pressed(Key::MouseLeft), input.Released(Key::MouseLeft)});
  return count == 1 ? only : std::nullopt;
}

std::optional<Vec2> WorldTaps::Read(const MobileJoystick& joystick, float scale) {
  const std::optional<Reading> now = OnlyPointer(joystick);
  if (now && now->began && !PressIsIgnored()) press = {now->pointer, now->position, c.engine.frame.now};
  if (!now || !press || now->pointer != press->pointer ||
      glm::distance(now->position, press->position) > TapSlack * scale)
    Cancel();
  if (!press || !now->ended) return std::nullopt;
  // A slow frame must not turn a tap into a long press: the finger may have been lifted at any time since the last
  // frame.
  const bool quick = c.engine.frame.now - c.engine.frame.delta - press->at < LongestTap;
  Cancel();
  return quick && !c.camera.IsOverInterface(now->position) ? std::optional(now->position) : std::nullopt;
}

}  // namespace orvessa
