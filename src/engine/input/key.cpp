/*
 * Turns keys into names and names back into keys through one table, in which the key's numeric
 * value is the position of its name. The order must therefore follow the enumerators: the size
 * check catches a missing entry, but not two that have changed places.
 */
#include "engine/input/key.h"

#include <iterator>

#include "runtime/text.h"

namespace engine {
namespace {

// clang-format off
constexpr std::string_view Names[] = {
    "None", "Any", "MouseLeft", "MouseRight", "MouseMiddle",
    "A", "B", "C", "D", "E", "F", "G", "H", "I", "J", "K", "L", "M",
    "N", "O", "P", "Q", "R", "S", "T", "U", "V", "W", "X", "Y", "Z",
    "0", "1", "2", "3", "4", "5", "6", "7", "8", "9",
    "F1", "F2", "F3", "F4", "F5", "F6", "F7", "F8", "F9", "F10", "F11", "F12",
    "Enter", "Escape", "Backspace", "Tab", "Space", "Delete", "Insert", "Home", "End", "PageUp", "PageDown",
    "Left", "Right", "Up", "Down",
    "LeftShift", "RightShift", "LeftControl", "RightControl", "LeftAlt", "RightAlt",
    "Minus", "Equals", "LeftBracket", "RightBracket", "Backslash", "Semicolon", "Quote", "Backquote", "Comma",
    "Period", "Slash", "KeypadEnter", "KeypadPlus", "KeypadMinus",
};
// clang-format on
static_assert(std::size(Names) == KeyCount);

}  // namespace

std::string_view KeyName(Key key) { return Names[std::size_t(key)]; }

std::optional<Key> KeyNamed(std::string_view name) {
  // Starts past None and Any, so asking for "none" or "any" gives an empty result.
  for (int i = int(Key::MouseLeft); i < KeyCount; ++i) {
    if (runtime::EqualsNoCase(Names[i], name)) return Key(i);
  }
  return {};
}

}  // namespace engine
