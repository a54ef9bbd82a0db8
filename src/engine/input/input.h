#pragma once

#include <bitset>
#include <span>
#include <string>
#include <vector>

#include "engine/base.h"
#include "engine/input/key.h"
#include "engine/math.h"

namespace engine {

enum class TouchPhase { Began, Moved, Still, Ended, Cancelled };

/// In pixels from the bottom left of the screen.
struct Touch {
  int finger = 0;
  Vec2 position{};
  Vec2 moved{};  // since the last frame
  TouchPhase phase = TouchPhase::Began;
};

struct InputEvent {
  enum class Kind { Press, Move, Release, Cancel, Wheel, KeyDown, KeyUp, Text, Composing };

  Kind kind = Kind::Move;
  int pointer = 0;  // 0: the mouse; finger n is n + 1
  int button = 0;   // 0 left, 1 right, 2 middle
  Vec2 position{};  // pixels from the bottom left
  Vec2 wheel{};     // notches; y is positive away from the user
  Key key = Key::None;
  bool shift = false, control = false, alt = false, repeat = false;
  std::string text{};
};

/// The input that arrived before the beginning of this frame.
class Input {
 public:
  /// The touches of this frame. Each is Began first, and Ended or Cancelled in exactly one frame: a tap within one
  /// frame ends in the next.
  std::span<const Touch> Touches() const { return touches; }
  /// True when a touch of this frame has already ended, which Touches will show in the next frame.
  bool IsTapEnding() const { return !lateLifts.empty(); }
  /// True while a press is held back until the next frame, because Touches still shows the same finger's last touch.
  bool IsHoldingBack() const { return !waiting.empty(); }
  /// The mouse. The first finger moves it too, and holds Key::MouseLeft.
  Vec2 Pointer() const { return pointer; }
  float Wheel() const { return wheel; }
  bool Held(Key key) const { return Has(held, key); }
  bool Pressed(Key key) const { return Has(pressed, key); }
  bool Released(Key key) const { return Has(released, key); }
  /// From -1 to 1: the arrow keys, WASD, or the left stick of a gamepad.
  Vec2 Stick() const;
  /// All events in order, including text. A finger's press is listed in the frame in which its touch begins.
  std::span<const InputEvent> Events() const { return events; }

  /// Adds an event to the next frame, as if it were real.
  void Inject(InputEvent event);
  /// Cancels all touches and releases all keys in the next frame.
  void ReleaseEverything();
  void SetGamepadStick(Vec2 stick) { gamepadStick = stick; }
  /// Only the frame loop calls this.
  void BeginFrame();

 private:
  using Keys = std::bitset<KeyCount>;

  static bool Has(const Keys& keys, Key key) { return key == Key::Any ? keys.any() : keys[std::size_t(key)]; }
  void ApplyToMouseAndKeys(const InputEvent& event);
  bool HasToWait(const InputEvent& event) const;
  void ApplyToTouches(const InputEvent& event);
  void AdvanceTouches();
  void SetKey(Key key, bool down);

  std::vector<InputEvent> events, waiting, arrived;
  std::vector<InputEvent> lateLifts;  // ends of touches that began in the same frame
  std::vector<InputEvent> down;       // the presses and keys that are still held once `waiting` has been applied
  std::vector<Touch> touches;
  Keys held, pressed, released;
  Vec2 pointer{}, gamepadStick{};
  float wheel = 0;
};

}  // namespace engine
