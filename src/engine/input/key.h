#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace engine {

/// Keys by their place on an American keyboard, whatever the layout, and the mouse buttons.
// clang-format off
enum class Key : std::uint8_t {
  None,
  Any,  // only for Held, Pressed and Released
  MouseLeft, MouseRight, MouseMiddle,
  A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
  Digit0, Digit1, Digit2, Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9,
  F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
  Enter, Escape, Backspace, Tab, Space, Delete, Insert, Home, End, PageUp, PageDown,
  Left, Right, Up, Down,
  LeftShift, RightShift, LeftControl, RightControl, LeftAlt, RightAlt,
  Minus, Equals, LeftBracket, RightBracket, Backslash, Semicolon, Quote, Backquote, Comma, Period, Slash,
  KeypadEnter, KeypadPlus, KeypadMinus,
};
// clang-format on
inline constexpr int KeyCount = int(Key::KeypadMinus) + 1;

/// The name of the enumerator; digits are "0" to "9".
std::string_view KeyName(Key key);
/// The key of that name, in any letter case.
std::optional<Key> KeyNamed(std::string_view name);

}  // namespace engine
