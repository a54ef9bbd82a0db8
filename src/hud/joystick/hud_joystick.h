#pragma once

#include "hud/hud_context.h"

namespace orvessa {

class MobileJoystick;

// Decides where the stick is and shows it. It takes no touches: the movement reads them within UiState::joystickArea.
// It stands beside the HUD's layer, so a rebuild does not take it from under the thumb.
class HudJoystick {
 public:
  HudJoystick(const HudContext& context, MobileJoystick& stick) : c(context), stick(stick) {}

  // With the skin in force.
  void Build();
  // Once a frame.
  void UpdateHudJoystick();

 private:
  bool HudJoystickHidden() const;
  // In the units of a safe area of that size.
  Rect Square(Vec2 area) const;

  const HudContext& c;
  MobileJoystick& stick;
  Ref<Element> host, knob;
};

}  // namespace orvessa
