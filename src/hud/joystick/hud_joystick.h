#pragma once

#include "hud/hud_context.h"

namespace orvessa {

class MobileJoystick;

// Places the stick and shows it. It takes no touches: the movement reads them within UiState::joystickArea. The stick
// is not part of the HUD's layer, so a rebuild does not remove it from under the thumb.
class HudJoystick {
 public:
  HudJoystick(const HudContext& context, MobileJoystick& stick) : c(context), stick(stick) {}

  // Builds the stick of the current skin.
  void Build();
  // Once a frame.
  void UpdateHudJoystick();

 private:
  bool HudJoystickHidden() const;
  // Returns the stick's square in the units of a safe area of that size.
  Rect Square(Vec2 area) const;

  const HudContext& c;
  MobileJoystick& stick;
  Ref<Element> host, knob;
};

}  // namespace orvessa
