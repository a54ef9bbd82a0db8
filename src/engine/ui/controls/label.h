/*
 * A text element with optional initial text and nothing else added.
 */
#pragma once

#include "engine/ui/controls/text_element.h"

namespace engine::ui {

class Label : public TextElement {
 public:
  explicit Label(std::string_view text = {}) : TextElement(text) {}
};

}  // namespace engine::ui
