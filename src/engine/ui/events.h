#pragma once

#include <string>

#include "engine/input/key.h"
#include "engine/math.h"
#include "engine/scene/object.h"

namespace engine::ui {

class Element;

// From the root to the target; from the target to the root.
enum class Phase { TrickleDown, BubbleUp };

struct ElementEvent {
  Ref<Element> target;   // the innermost element meant
  Ref<Element> current;  // the element whose handler is running

  // The event reaches no further elements.
  void Stop() { stopped = true; }
  // No further handlers are called at all.
  void StopNow() { stopped = stoppedNow = true; }
  bool IsStopped() const { return stopped; }
  bool IsStoppedNow() const { return stoppedNow; }

 private:
  bool stopped = false, stoppedNow = false;
};

// Finger n is pointer n + 1.
inline constexpr int MousePointer = 0, FirstTouchPointer = 1, PointerCount = 17;

struct PointerEvent : ElementEvent {
  int pointer = MousePointer;
  int button = 0;       // 0: the primary one, and touch
  Vec2 position{0, 0};  // in panel units
};

// These travel from the root down to the target and up again.
struct PointerDown : PointerEvent {};
struct PointerMove : PointerEvent {};
struct PointerUp : PointerEvent {};
struct PointerCancel : PointerEvent {};  // the rest of this press is not sent to the element
struct Click : PointerEvent {};
struct Wheel : PointerEvent {
  Vec2 delta{0, 0};  // notches; y > 0: turned away from the player
};
struct KeyDown : ElementEvent {
  Key key{};
  bool shift = false, control = false, alt = false, repeat = false;
};
// Sent to the focused element for Enter or the gamepad's confirm button. It follows a KeyDown that no handler stopped.
struct Submit : ElementEvent {};

// These go to their element alone.
struct PointerLeave : PointerEvent {};  // the pointer is no longer over the element
struct TextInput : ElementEvent {
  std::string text;  // typed while the element has the focus
};
struct Composition : ElementEvent {
  std::string text;  // the composition of an input method so far; empty when it has ended
};
struct FocusIn : ElementEvent {};
struct FocusOut : ElementEvent {};
struct Attached : ElementEvent {};
struct Detached : ElementEvent {};
struct GeometryChanged : ElementEvent {
  Rect before{}, now{};
};
struct StylesResolved : ElementEvent {};

// Tells the types of events apart: each has a tag of its own, and so an address.
using EventType = const void*;
template <class E>
inline char EventTag = 0;
template <class E>
inline constexpr EventType TypeOfEvent = &EventTag<E>;

}  // namespace engine::ui
