#pragma once

#include "engine/ui/controls/text_element.h"

namespace engine::ui {

// Focusable; Submit clicks it. It may hold children.
class Button : public TextElement {
 public:
  explicit Button(std::string_view text = {});

  std::string_view TypeName() const override { return "button"; }
};

// Makes any element work like a button.
void MakeClickable(Element& element);

}  // namespace engine::ui
