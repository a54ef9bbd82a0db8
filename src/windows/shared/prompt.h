#pragma once

#include <string>

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

struct PromptFrame {
  std::string name, title;
  ToolkitUI::Press close;  // by its cross "name-close", and by a press beside it
};

// A question, or a choice, on a shade over the open window. Gives the box for its content.
Ref<Element> BuildPrompt(ToolkitUI& toolkit, const ToolkitWindow& window, PromptFrame frame);
// Off at first.
Ref<Toggle> PromptToggle(ToolkitUI::Parent prompt, std::string_view label, std::string_view name);

}  // namespace orvessa
