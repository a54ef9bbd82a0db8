#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "engine/math.h"

namespace engine {

// The style that the surrounding tags give a piece of text.
struct MarkupState {
  bool bold = false, italic = false, underlined = false;
  std::optional<Color> color;
  std::optional<float> size;
};

// Hands over the stretches of text between the tags, as views into `text`. Tags are <b>, <i>, <u>, <color=#rrggbb> and
// <size=n>, each up to its own end tag, and <noparse> up to the next </noparse>. Anything else is text.
void ReadMarkup(std::string_view text, const std::function<void(std::string_view, const MarkupState&)>& take);

// Makes any text safe inside a text with markup.
std::string EscapeMarkup(std::string_view text);

}  // namespace engine
