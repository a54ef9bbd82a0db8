#pragma once

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// While the layer is the topmost that hears it, Back closes it and nothing below.
void CloseOnBack(ToolkitUI& toolkit, const Ref<Element>& layer, ToolkitUI::Press close);
// The same for a question or a choice that lies over a window: it takes the focus, unless something in it has that.
void CloseBeforeWindow(ToolkitUI& toolkit, const Ref<Element>& layer, ToolkitUI::Press close);
// For a question in a window: Back presses the button that takes it back, and closes nothing below.
void PressOnBack(const Ref<ui::Button>& cancel);

// When it is attached, unless something in it has it.
void TakeFocus(const Ref<Element>& element);

}  // namespace orvessa
