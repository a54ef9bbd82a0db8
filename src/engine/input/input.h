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

/// What happened up to the beginning of this frame.
class Input {
 public:
  /// Each is Began first, and Ended or Cancelled in exactly one frame: a tap within one frame ends in the next.
  std::span<const Touch> Touches() const { return touches; }
  /// Whether a touch of this frame is over, which Touches will show in the next.
  bool IsTapEnding() const { return !lateLifts.empty(); }
  /// Whether a press has to wait for the next frame: Touches still shows the one before by the same finger.
  bool IsHoldingBack() const { return !waiting.empty(); }
  /// The mouse. The first finger moves it too, and holds Key::MouseLeft.
  Vec2 Pointer() const { return pointer; }
  float Wheel() const { return wheel; }
  bool Held(Key key) const { return Has(held, key); }
  bool Pressed(Key key) const { return Has(pressed, key); }
  bool Released(Key key) const { return Has(released, key); }
  /// From -1 to 1: the arrow keys, WASD, or the left stick of a gamepad.
  Vec2 Stick() const;
  /// Everything in its order, with text. A finger's press is here in the frame in which its touch begins.
  std::span<const InputEvent> Events() const { return events; }

  /// Joins the next frame like a real one.
  void Inject(InputEvent event);
  /// In the next frame all touches are cancelled and all keys released.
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
  std::vector<InputEvent> lateLifts;  // of touches that began in the same frame
  std::vector<InputEvent> down;       // one event for each pointer and key that is down after `waiting`
  std::vector<Touch> touches;
  Keys held, pressed, released;
  Vec2 pointer{}, gamepadStick{};
  float wheel = 0;
};

}  // namespace engine
