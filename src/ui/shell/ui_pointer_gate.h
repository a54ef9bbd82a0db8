#pragma once

#include <array>

#include "engine/input/input.h"
#include "engine/ui/panel.h"
#include "ui/base.h"

namespace orvessa {

// Remembers which fingers went down on the interface. The world's input ignores them, also in the frame in which they
// are lifted and in the next one.
class UiPointerGate {
 public:
  static constexpr int Fingers = 16, Mouse = Fingers;

  // Take the pointer numbers of the interface's events.
  void Press(int pointer);
  void Release(int pointer);
  // Takes the finger of a Touch; -1 is the mouse.
  bool Owns(int finger) const;
  // Call once a frame: releases pointers that have vanished without an event. The panel may be null.
  void Sweep(const Input& input, const Ref<Panel>& panel);
  void Reset() { slots = {}; }

 private:
  struct Slot {
    bool down = false;
    int releasedFrame = 0;
  };
  static int SlotOfFinger(int finger) { return finger >= 0 && finger < Fingers ? finger : Mouse; }

  std::array<Slot, Fingers + 1> slots;
};

}  // namespace orvessa
