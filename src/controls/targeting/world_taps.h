#pragma once

#include <optional>

#include "controls/control_context.h"

namespace orvessa {

class MobileJoystick;

// Tells a tap on the world from a drag, a long press, a pinch, and whatever belongs to the stick or the interface.
class WorldTaps {
 public:
  explicit WorldTaps(const ControlContext& context) : c(context) {}

  // Call once a frame. Returns where a tap has ended in this frame, in pixels from the bottom left.
  std::optional<Vec2> Read(const MobileJoystick& joystick, float scale);
  void Cancel() { press.reset(); }

 private:
  struct Press {
    int pointer;
    Vec2 position;
    double at;
  };
  struct Reading {
    int pointer;
    Vec2 position;
    bool began, ended;
  };

  std::optional<Reading> OnlyPointer(const MobileJoystick& joystick) const;

  const ControlContext c;
  std::optional<Press> press;
};

}  // namespace orvessa
