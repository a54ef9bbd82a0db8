#pragma once

#include <functional>

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// A notice whose text names the seconds that are left. It is written anew whenever they change.
Ref<Element> CountdownNotice(ToolkitUI& toolkit, ToolkitUI::Parent parent, std::string_view title,
                             std::function<int()> secondsLeft, std::function<std::string(int seconds)> text);

}  // namespace orvessa
