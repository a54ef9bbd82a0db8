#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "engine/input/key.h"

namespace engine {
class Screen;
}

namespace engine::ui {

// A text with its selection, and what typing does to it: the same for text fields and for the immediate-mode GUI.
// Places are bytes, at the start of a sign.
struct TextEdit {
  struct Rules {
    bool password = false, multiline = false, readOnly = false;
    int maxLength = 0;  // in 16-bit units; 0: no limit
  };

  std::string text{};
  std::size_t anchor = 0, caret = 0;
  Rules rules{};

  // Replaces the selection with as much of `typed` as the rules allow.
  void Type(std::string_view typed);
  // Makes the text that of a soft keyboard, as if the difference had been typed.
  void TakeOver(std::string_view other, std::size_t otherCaret);
  // Handles an editing key. False when the key has no effect here. Up and Down depend on the lines, and are left to the
  // caller. `clipboard` may be null.
  bool Press(Key key, bool shift, bool control, Screen* clipboard);
};

// Returns the text as valid UTF-8 without control characters. A line break becomes one line feed, or a blank for a
// single line.
std::string CleanText(std::string_view text, bool multiline);

}  // namespace engine::ui
