#pragma once

#include "hud/editor/hud_edit.h"

namespace orvessa {

// The editor's one panel: the bar, the form that saves, or the list of profiles.
void BuildEditPanel(HudEdit& edit, ToolkitUI::Parent layer);

}  // namespace orvessa
