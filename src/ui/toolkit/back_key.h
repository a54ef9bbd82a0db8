#pragma once

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// Escape, which is also a phone's Back, closes what lies on top, one thing at a time: first the card, then the
// innermost layer around the focus that has said so here.
void CloseOnBack(ToolkitUI& toolkit, const Ref<Element>& layer, ToolkitUI::Press close);
// The same for a question or a choice that lies over a window: it takes the focus, unless something in it has that.
void CloseBeforeWindow(ToolkitUI& toolkit, const Ref<Element>& layer, ToolkitUI::Press close);
// False if there was none.
bool CloseCard(ToolkitUI& toolkit, const Panel& panel);

// When it is attached, unless something in it has it.
void TakeFocus(const Ref<Element>& element);

}  // namespace orvessa
