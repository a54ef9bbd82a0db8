#pragma once

#include <functional>

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// A notice whose text contains the remaining seconds, and is updated whenever they change.
Ref<Element> CountdownNotice(ToolkitUI& toolkit, ToolkitUI::Parent parent, std::string_view title,
                             std::function<int()> secondsLeft, std::function<std::string(int seconds)> text);

}  // namespace orvessa
