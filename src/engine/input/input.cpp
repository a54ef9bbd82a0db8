/*
 * Queues injected events and turns them into the keys, touches, pointer and wheel of one frame.
 * Inject fills `waiting` and tracks in `down` what will be held once that queue is applied.
 * BeginFrame takes the queue, resets the values that last one frame and applies the events in
 * order. It puts off some finger events to a later frame, so that no phase of a touch is skipped.
 */
#include "engine/input/input.h"

#include <algorithm>

namespace engine {
namespace {

using Kind = InputEvent::Kind;

constexpr int MouseButtons = 3;

bool IsKey(const InputEvent& event) { return event.kind == Kind::KeyDown || event.kind == Kind::KeyUp; }
bool IsLift(const InputEvent& event) { return event.kind == Kind::Release || event.kind == Kind::Cancel; }
bool IsPointer(const InputEvent& event) {
  return event.kind == Kind::Press || event.kind == Kind::Move || IsLift(event);
}
bool IsFinger(const InputEvent& event) { return IsPointer(event) && event.pointer > 0; }
bool IsOver(const Touch& touch) { return touch.phase == TouchPhase::Ended || touch.phase == TouchPhase::Cancelled; }

// Keys match by key, fingers by pointer alone, and the mouse by button, so two mouse buttons count
// as separate sources.
bool SameSource(const InputEvent& a, const InputEvent& b) {
  if (IsKey(a) || IsKey(b)) return IsKey(a) && IsKey(b) && a.key == b.key;
  return IsPointer(a) && IsPointer(b) && a.pointer == b.pointer && (a.pointer > 0 || a.button == b.button);
}

}  // namespace

Vec2 Input::Stick() const {
  const auto either = [&](Key arrow, Key letter) { return Held(arrow) || Held(letter) ? 1.f : 0.f; };
  // Opposite keys cancel out; D with the stick at 0.5 gives 1.5, which the clamp cuts to 1.
  const Vec2 keys(either(Key::Right, Key::D) - either(Key::Left, Key::A),
                  either(Key::Up, Key::W) - either(Key::Down, Key::S));
  return glm::clamp(keys + gamepadStick, -1.f, 1.f);
}

void Input::Inject(InputEvent event) {
  CheckMainThread("Injecting input");
  if (event.pointer < 0) throw RangeError("A pointer has no negative number", "event");
  const auto source = std::ranges::find_if(down, [&](const InputEvent& other) { return SameSource(event, other); });
  // A finger's press needs the finger to be up and its other events need it to be down, so a
  // second press without a lift is dropped too.
  const bool isDown = source != down.end();
  // Ignores further moves and the release of a cancelled finger.
  if (IsFinger(event) && isDown == (event.kind == Kind::Press)) return;

  if (event.kind == Kind::Press || event.kind == Kind::KeyDown) {
    if (!isDown) down.push_back(event);
  } else if (event.kind == Kind::Move) {
    // Keeps held presses at their latest position, where ReleaseEverything will cancel them.
    for (InputEvent& press : down) {
      if (press.kind == Kind::Press && press.pointer == event.pointer) press.position = event.position;
    }
  } else if (isDown) {
    down.erase(source);
  }
  waiting.push_back(std::move(event));
}

void Input::ReleaseEverything() {
  for (InputEvent& event : down) {
    event.kind = IsKey(event) ? Kind::KeyUp : Kind::Cancel;
    event.repeat = false;
    waiting.push_back(std::move(event));
  }
  down.clear();
  gamepadStick = {};
}

void Input::BeginFrame() {
  // The old list must be emptied after the swap, because HasToWait takes a non-empty `waiting` as
  // a sign to hold events back.
  arrived.swap(waiting);
  waiting.clear();
  events.clear();
  pressed.reset();
  released.reset();
  wheel = 0;
  AdvanceTouches();

  // Needs AdvanceTouches to have run: a touch still in Began would make ApplyToTouches append to
  // the list that this loop walks.
  for (const InputEvent& lift : lateLifts) ApplyToTouches(lift);
  lateLifts.clear();
  for (InputEvent& event : arrived) {
    if (HasToWait(event)) {
      waiting.push_back(std::move(event));
      continue;
    }
    IsFinger(event) ? ApplyToTouches(event) : ApplyToMouseAndKeys(event);
    events.push_back(std::move(event));
  }
}

void Input::AdvanceTouches() {
  std::erase_if(touches, IsOver);
  for (Touch& touch : touches) {
    touch.phase = TouchPhase::Still;
    touch.moved = {};
  }
}

// True for a new press of a finger whose last touch is still shown, and for all events after it: they are held back
// until Touches can show the press.
bool Input::HasToWait(const InputEvent& event) const {
  // Two taps of a finger injected together begin in frames 1 and 3 and end in frames 2 and 4, as
  // the ended touch still occupies frame 2.
  const bool press = IsFinger(event) && event.kind == Kind::Press;
  return !waiting.empty() || (press && std::ranges::count(touches, event.pointer - 1, &Touch::finger) > 0);
}

void Input::ApplyToTouches(const InputEvent& event) {
  const int finger = event.pointer - 1;
  if (event.kind == Kind::Press) {
    touches.push_back({.finger = finger, .position = event.position});
  } else {
    // The touch exists, because Inject passes a finger's moves and lifts only between its press
    // and its lift.
    Touch& touch = *std::ranges::find(touches, finger, &Touch::finger);
    // Returning here also leaves Key::MouseLeft held until the next frame for the first finger.
    if (IsLift(event) && touch.phase == TouchPhase::Began) return lateLifts.push_back(event);
    // Sums the steps of several moves: from 10 to 14 to 20 adds 4 and 6.
    touch.moved += event.position - std::exchange(touch.position, event.position);
    if (IsLift(event)) touch.phase = event.kind == Kind::Release ? TouchPhase::Ended : TouchPhase::Cancelled;
    if (touch.phase == TouchPhase::Still && touch.moved != Vec2(0)) touch.phase = TouchPhase::Moved;
  }
  if (finger == 0) {
    pointer = event.position;
    if (event.kind != Kind::Move) SetKey(Key::MouseLeft, event.kind == Kind::Press);
  }
}

void Input::ApplyToMouseAndKeys(const InputEvent& event) {
  if (event.kind == Kind::Wheel) wheel += event.wheel.y;
  if (IsKey(event)) SetKey(event.key, event.kind == Kind::KeyDown);
  if (!IsPointer(event)) return;
  pointer = event.position;
  // Relies on the three mouse keys being consecutive in Key, in the order of the button numbers.
  if (event.kind != Kind::Move && event.button >= 0 && event.button < MouseButtons) {
    SetKey(Key(int(Key::MouseLeft) + event.button), event.kind == Kind::Press);
  }
}

void Input::SetKey(Key key, bool isDown) {
  const auto index = std::size_t(key);
  // An unchanged state sets no edge, so a repeated KeyDown does not count as pressed again.
  if (key == Key::None || key == Key::Any || held[index] == isDown) return;
  held[index] = isDown;
  (isDown ? pressed : released)[index] = true;
}

}  // namespace engine
