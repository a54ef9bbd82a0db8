#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/input/input.h"
#include "runtime/subscription.h"

namespace engine {

class Engine;

/// Plays a player's input from a text: one line after each frame, for as long as the object lives.
///
///   tap X Y           press X Y [FINGER]    move X Y [FINGER]    release [FINGER]    wheel N
///   key NAME          text …                wait SECONDS         frames N            picture FILE.png
///   hold NAME         lift NAME
///
/// y counts from the top, as in a picture, and `50% 90%` are shares of the screen. Any words that `findTarget` knows
/// may stand for X Y: `tap #sign-in`, `tap Set sail`. A whole number after them is the finger, which is 0 where none is
/// named; `move` while it is lifted moves the mouse. NAME may be `Control+A`. `#` begins a comment at the start of a
/// line, and wherever a blank follows it, except in `text`.
class InputScript {
 public:
  /// A command gets the rest of its line. It throws to fail the script, and calls WaitUntil to delay the next line.
  using Command = std::function<void(std::string_view arguments)>;

  InputScript(Engine& engine, std::string_view text);
  InputScript(const InputScript&) = delete;
  InputScript& operator=(const InputScript&) = delete;

  /// Adds a command, or replaces one.
  void AddCommand(std::string name, Command command);
  /// For commands: delays the next line until `condition` is true, which is checked now and after each frame. The
  /// script fails when `condition` throws, or after `patience`.
  void WaitUntil(std::string what, std::function<bool()> condition);
  void Tap(Vec2 place, int finger = 0);

  /// True once the frame after its last line has run, or a line has failed.
  bool IsFinished() const { return ended; }
  /// Why the script failed, as in "line 3 (tap #start): …".
  const std::optional<std::string>& Failure() const { return failure; }

  /// Returns the position of a target, in pixels from the bottom left. Empty: the target is not there yet, and is
  /// looked for again after each frame.
  std::function<std::optional<Vec2>(std::string_view target)> findTarget;
  double patience = 20;  // seconds

 private:
  void Advance();
  void RunLine(std::string_view line);
  void AddPointerCommands();
  void AddOtherCommands();
  void AtPlace(std::string_view arguments, std::function<void(int finger, Vec2 place)> act);
  void SendFinger(InputEvent::Kind kind, int finger, Vec2 place);
  void SendKey(InputEvent::Kind kind, std::string_view stroke);

  Engine& engine;
  std::vector<std::string> lines;
  std::size_t linesBegun = 0;
  std::map<std::string, Command, std::less<>> commands;
  std::function<bool()> awaited;
  std::map<int, Vec2> fingersDown;
  Vec2 lastPlace{};
  std::optional<std::string> failure;
  bool ended = false, acted = false;
  Subscription frames;
};

}  // namespace engine
