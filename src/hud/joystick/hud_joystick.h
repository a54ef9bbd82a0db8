#pragma once

#include "ui/base.h"

namespace orvessa {

class MobileJoystick;

// Shows the stick. It takes no touches: the movement reads them within Area().
class HudJoystickView {
 public:
  void Build(const Ref<Element>& layer, bool leftHanded, float sizeFactor);
  void Update(const MobileJoystick& stick);
  // In pixels from the top left; empty while it is not seen.
  Rect Area() const;

 private:
  Ref<Element> host, knob;
  Vec2 knobOffset{};
};

}  // namespace orvessa
