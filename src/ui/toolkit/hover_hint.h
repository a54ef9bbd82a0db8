#pragma once

#include "engine/ui/panel.h"
#include "ui/base.h"

namespace orvessa {

// Shows Element::tooltip beside the mouse once it has rested on the element, which may be disabled. Fingers see none.
void ShowHoverHints(const Ref<Panel>& panel);

}  // namespace orvessa
