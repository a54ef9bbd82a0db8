#pragma once

#include "windows/map/world_mini_map.h"

namespace orvessa {

// Handles taps, drags, pinches and the wheel on the full map. Presses on its buttons and lists are left to those.
class AtlasGestures {
 public:
  static constexpr float TapSlack = 8;

  AtlasGestures(WorldMiniMap& map, Element& canvas);

 private:
  static constexpr int None = -1;
  struct Finger {
    int pointer = None;
    Vec2 at{};
  };

  bool OnOverlay(const Ref<Element>& target) const;
  void Press(PointerEvent& event);
  void Move(PointerEvent& event);
  void Pinch(Finger& moving, Vec2 to);
  void Lift(PointerEvent& event, bool mayTap);

  WorldMiniMap& map;
  Element& canvas;
  Finger first, second;
  Vec2 start{};
  bool dragged = false;  // the press is no tap any more
};

}  // namespace orvessa
