#pragma once

#include <string>

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

struct PromptFrame {
  std::string name, title;
  ToolkitUI::Press close;  // called for the cross "name-close", and for a press beside the prompt
};

// Shows a question or a choice on a shade over the open window. Returns the box for its content.
Ref<Element> BuildPrompt(ToolkitUI& toolkit, const ToolkitWindow& window, PromptFrame frame);
// Adds a toggle that is off at first.
Ref<Toggle> PromptToggle(ToolkitUI::Parent prompt, std::string_view label, std::string_view name);

}  // namespace orvessa
