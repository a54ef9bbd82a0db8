/*
 * Keeps one slot per finger, and a shared one for the mouse and numbers out of range: a press
 * marks it, a release stamps it with the frame, and Sweep sends vanished pointers through the same
 * release.
 */
#include "ui/shell/ui_pointer_gate.h"

#include <algorithm>

#include "runtime/main_thread.h"

namespace orvessa {

void UiPointerGate::Press(int pointer) { slots[SlotOfFinger(pointer - FirstTouchPointer)].down = true; }

void UiPointerGate::Release(int pointer) {
  Slot& slot = slots[SlotOfFinger(pointer - FirstTouchPointer)];
  // The exchange keeps a repeated release from renewing the stamp. Sweep releases absent fingers
  // at each call, so Owns would otherwise stay true for them.
  if (std::exchange(slot.down, false)) slot.releasedFrame = MainThread::Frame();
}

bool UiPointerGate::Owns(int finger) const {
  const Slot& slot = slots[SlotOfFinger(finger)];
  return slot.down || (slot.releasedFrame > 0 && MainThread::Frame() - slot.releasedFrame < 2);
}

void UiPointerGate::Sweep(const Input& input, const Ref<Panel>& panel) {
  const auto letGo = [&](int pointer) {
    Release(pointer);
    if (panel && panel->PointerHolder(pointer)) panel->ReleasePointer(pointer);
  };
  const std::span<const Touch> touches = input.Touches();
  for (int finger = 0; finger < Fingers; ++finger)
    if (std::ranges::find(touches, finger, &Touch::finger) == touches.end()) letGo(finger + FirstTouchPointer);
  if (touches.empty() && !input.Held(Key::MouseLeft) && !input.Held(Key::MouseRight) && !input.Held(Key::MouseMiddle))
    letGo(MousePointer);
}

}  // namespace orvessa
