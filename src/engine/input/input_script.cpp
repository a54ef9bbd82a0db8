/*
 * Plays a text script of input commands, starting at most one line at the end of a frame. The
 * constructor splits the text and fills the command table; after that, each frameEnded calls
 * Advance, which settles the pending wait before it runs the next line. Commands that take longer
 * leave a condition in `awaited`. An exception from a command or a wait is kept in `failure` and
 * ends the script.
 */
#include "engine/input/input_script.h"

#include <algorithm>

#include "engine/device/device.h"
#include "engine/engine.h"
#include "runtime/log.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

using Kind = InputEvent::Kind;

constexpr int MostFingers = 32;

// Cuts the first word off `text` and leaves the trimmed rest, so that repeated calls walk through
// the arguments.
std::string_view TakeWord(std::string_view& text) {
  const std::string_view word = text.substr(0, text.find_first_of(" \t"));
  text = Trim(text.substr(word.size()));
  return word;
}

std::string_view WithoutComment(std::string_view text) {
  for (std::string_view rest = text; !rest.empty();) {
    // The rest is a suffix of the text, so the sizes give its offset: in "5 5 # x" it is 7 - 3 =
    // 4, and "5 5" remains. Only a # that stands alone as a word starts a comment.
    const std::size_t at = text.size() - rest.size();
    if (TakeWord(rest) == "#") return Trim(text.substr(0, at));
  }
  return text;
}

double NumberOf(std::string_view word) {
  const std::optional<double> number = ParseDouble(word);
  if (!number) throw FormatError(Concat("'", word, "' is no number"));
  return *number;
}

double PlaceOf(std::string_view word, int side) {
  // Percentages refer to the side: "25%" of 800 is 200. Plain numbers are pixels.
  return word.ends_with('%') ? NumberOf(word.substr(0, word.size() - 1)) / 100 * side : NumberOf(word);
}

int CountOf(std::string_view word) {
  const std::optional<int> count = ParseDigits<int>(word);
  if (!count) throw FormatError(Concat("'", word, "' is no whole number"));
  return *count;
}

int FingerOf(std::string_view word) {
  // A missing finger means finger 0.
  const int finger = word.empty() ? 0 : CountOf(word);
  if (finger >= MostFingers) throw FormatError(Concat("There is no finger ", finger));
  return finger;
}

}  // namespace

InputScript::InputScript(Engine& engine, std::string_view text) : engine(engine) {
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    lines.emplace_back(Trim(line));
    // The last line may have no line break, so the step of size + 1 is limited to what is left.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
  }
  AddPointerCommands();
  AddOtherCommands();
  frames = engine.frameEnded.Subscribe([this] { Advance(); });
}

void InputScript::AddCommand(std::string name, Command command) { commands[std::move(name)] = std::move(command); }

void InputScript::WaitUntil(std::string what, std::function<bool()> condition) {
  // A condition that holds at once costs no wait.
  if (condition()) return;
  awaited = [this, what = std::move(what), condition = std::move(condition), limit = engine.frame.now + patience] {
    // Tested before the limit, so a condition that comes true in the last permitted frame still
    // succeeds.
    if (condition()) return true;
    if (engine.frame.now >= limit) throw TimeoutError(Concat("Waited in vain for ", what));
    return false;
  };
}

void InputScript::Advance() {
  if (ended) return;
  try {
    // Delays the next line until the effect of the last tap is visible to it.
    if (engine.input.IsTapEnding() && linesBegun < lines.size()) return;
    // Reset before the wait is polled, because the condition itself may tap and set it.
    acted = false;
    if (awaited && !awaited()) return;
    // Cleared before the next line runs, since that line may set a wait of its own.
    awaited = {};
    if (acted) return;  // an awaited target was just tapped: that needs a frame
    while (linesBegun < lines.size()) {
      // Counts the line before running it, so the message below has its number counted from 1,
      // even when a later wait fails. Blank lines and comment lines are skipped without using up a
      // frame.
      const std::string& line = lines[linesBegun++];
      if (!line.empty() && !line.starts_with('#')) return RunLine(line);
    }
  } catch (const std::exception& error) {
    failure = Concat("line ", linesBegun, " (", lines[linesBegun - 1], "): ", error.what());
    LogError("[Script] ", *failure);
  }
  // Reached when no line is left or after a failure; the other ways out return earlier.
  ended = true;
}

void InputScript::RunLine(std::string_view line) {
  const std::string_view name = TakeWord(line);
  const auto command = commands.find(name);
  if (command == commands.end()) throw FormatError("There is no such command");
  // The text command keeps its whole line, as a # may be part of what is typed.
  command->second(name == "text" ? line : WithoutComment(line));
}

void InputScript::AtPlace(std::string_view arguments, std::function<void(int finger, Vec2 place)> act) {
  std::string_view rest = arguments;
  const std::string_view first = TakeWord(rest);
  if (first.empty() || first.ends_with('%') || ParseDouble(first)) {
    const DeviceFacts& screen = engine.device.facts;
    // Scripts count y from the top and events from the bottom: on a screen 600 high, 100 becomes
    // 500.
    const Vec2 place{PlaceOf(first, screen.width), screen.height - PlaceOf(TakeWord(rest), screen.height)};
    return act(FingerOf(rest), place);
  }
  if (!findTarget) throw FormatError("Nobody knows targets by name here");
  // A last word of digits is the finger: "Save 2" means target "Save" and finger 2. A name that
  // itself ends in a number needs the finger as well, as in "Level 2 0". With a single word the
  // search finds nothing, npos + 1 wraps to 0, and the word stays a name.
  const std::size_t lastWord = arguments.find_last_of(" \t") + 1;
  const bool namesFinger = lastWord > 0 && ParseDigits<int>(arguments.substr(lastWord));
  const std::string target(namesFinger ? Trim(arguments.substr(0, lastWord)) : arguments);
  const int finger = namesFinger ? FingerOf(arguments.substr(lastWord)) : 0;
  // The condition acts as soon as the target is found, and `acted` then makes Advance leave a
  // frame before the next line. The captures are copies because the wait outlives this call.
  WaitUntil(target, [this, act, target, finger] {
    const std::optional<Vec2> place = findTarget(target);
    if (place) act(finger, *place);
    return acted = place.has_value();
  });
}

void InputScript::SendFinger(Kind kind, int finger, Vec2 place) {
  // A press needs the finger to be up, a move or release needs it to be down; the two sides being
  // equal means the opposite.
  if (fingersDown.contains(finger) == (kind == Kind::Press)) {
    throw FormatError(Concat("Finger ", finger, kind == Kind::Press ? " is down already" : " is not down"));
  }
  fingersDown[finger] = lastPlace = place;
  if (kind == Kind::Release) fingersDown.erase(finger);
  // Pointer 0 is the mouse, so fingers are shifted by one.
  engine.input.Inject({.kind = kind, .pointer = finger + 1, .position = place});
}

void InputScript::SendKey(Kind kind, std::string_view stroke) {
  InputEvent event{.kind = kind};
  // Strips modifiers up to the last plus: "Control+Shift+A" sets two flags and leaves "A" as the
  // key. The modifiers get no key events of their own.
  for (std::size_t plus; (plus = stroke.find('+')) != stroke.npos; stroke.remove_prefix(plus + 1)) {
    const std::string_view modifier = stroke.substr(0, plus);
    bool* flag = EqualsNoCase(modifier, "Shift")     ? &event.shift
                 : EqualsNoCase(modifier, "Control") ? &event.control
                 : EqualsNoCase(modifier, "Alt")     ? &event.alt
                                                     : nullptr;
    if (!flag) throw FormatError(Concat("'", modifier, "' is not Shift, Control or Alt"));
    *flag = true;
  }
  const std::optional<Key> key = KeyNamed(stroke);
  if (!key) throw FormatError(Concat("There is no key '", stroke, "'"));
  event.key = *key;
  engine.input.Inject(event);
}

// Both events go into the same frame; Input shows the end of the touch one frame later, which
// Advance waits for.
void InputScript::Tap(Vec2 place, int finger) {
  SendFinger(Kind::Press, finger, place);
  SendFinger(Kind::Release, finger, place);
}

void InputScript::AddPointerCommands() {
  AddCommand("tap", [this](std::string_view arguments) {
    AtPlace(arguments, [this](int finger, Vec2 place) { Tap(place, finger); });
  });
  AddCommand("press", [this](std::string_view arguments) {
    AtPlace(arguments, [this](int finger, Vec2 place) { SendFinger(Kind::Press, finger, place); });
  });
  AddCommand("move", [this](std::string_view arguments) {
    AtPlace(arguments, [this](int finger, Vec2 place) {
      // With finger 0 up, the move goes to the mouse instead. Higher fingers have no such fallback
      // and fail unless they are down.
      if (finger > 0 || fingersDown.contains(0)) return SendFinger(Kind::Move, finger, place);
      engine.input.Inject({.kind = Kind::Move, .position = lastPlace = place});
    });
  });
  AddCommand("release", [this](std::string_view arguments) {
    const int finger = FingerOf(arguments);
    // Lifts the finger where it last was. The empty position is never sent, because SendFinger
    // throws for a finger that is not down.
    SendFinger(Kind::Release, finger, fingersDown.contains(finger) ? fingersDown[finger] : Vec2());
  });
  AddCommand("wheel", [this](std::string_view arguments) {
    // Turns the wheel at the place last used by the mouse or a finger, so a move beforehand
    // chooses what scrolls.
    engine.input.Inject({.kind = Kind::Wheel, .position = lastPlace, .wheel = {0, NumberOf(arguments)}});
  });
}

void InputScript::AddOtherCommands() {
  // Down and up arrive in one frame, so Pressed and Released both report the key while Held does
  // not; "hold" and "lift" keep it down longer.
  AddCommand("key", [this](std::string_view stroke) {
    SendKey(Kind::KeyDown, stroke);
    SendKey(Kind::KeyUp, stroke);
  });
  AddCommand("hold", [this](std::string_view stroke) { SendKey(Kind::KeyDown, stroke); });
  AddCommand("lift", [this](std::string_view stroke) { SendKey(Kind::KeyUp, stroke); });
  AddCommand("text",
             [this](std::string_view text) { engine.input.Inject({.kind = Kind::Text, .text = std::string(text)}); });
  AddCommand("wait", [this](std::string_view seconds) {
    // Sets the wait directly, so the patience of WaitUntil does not limit it.
    awaited = [this, end = engine.frame.now + NumberOf(seconds)] { return engine.frame.now >= end; };
  });
  // Counts down once per poll: 3 goes to 2, 1, 0, and the next line runs at the third poll. Both 0
  // and 1 wait for one poll.
  AddCommand("frames",
             [this](std::string_view count) { awaited = [left = CountOf(count)]() mutable { return --left <= 0; }; });
  AddCommand("picture", [this](std::string_view file) {
    if (file.empty()) throw FormatError("The name of the file is missing");
    if (!engine.savePicture) throw NotSupportedError("There are no pictures without graphics");
    engine.savePicture(file);
  });
}

}  // namespace engine
