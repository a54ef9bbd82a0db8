#pragma once

#include <string>

#include "engine/math.h"

namespace engine {

enum class KeyboardKind { Text, Password, Digits };
enum class KeyboardState { Closed, Open, Done, Cancelled, LostFocus };

/// The keyboard on the screen. It never shows an input line of its own and corrects nothing. Carets count bytes.
class SoftKeyboard {
 public:
  virtual ~SoftKeyboard() = default;

  /// Call this before the first use. False when the keyboard cannot report edits.
  virtual bool InstallEdits() = 0;
  virtual void Open(KeyboardKind kind, bool multiline, const std::string& text, int caret) = 0;
  virtual void Close() = 0;
  virtual KeyboardState State() = 0;
  virtual std::string Text() = 0;
  virtual int Caret() = 0;
  /// True while a word is still being composed.
  virtual bool Composing() = 0;
  /// The area that the keyboard covers, in pixels from the bottom left.
  virtual Rect Area() = 0;
};

}  // namespace engine
