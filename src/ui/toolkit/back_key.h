#pragma once

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// Makes Back close the layer, and nothing below it, while the layer is the topmost one that listens.
void CloseOnBack(ToolkitUI& toolkit, const Ref<Element>& layer, ToolkitUI::Press close);
// Does the same for a question or a choice that lies over a window, and focuses it as TakeFocus does.
void CloseBeforeWindow(ToolkitUI& toolkit, const Ref<Element>& layer, ToolkitUI::Press close);
// For a question in a window: Back presses its cancel button, and closes nothing below.
void PressOnBack(const Ref<ui::Button>& cancel);

// Focuses the element when it is attached, unless something in it or over it has the focus.
void TakeFocus(const Ref<Element>& element);

}  // namespace orvessa
