#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// The effects and penalties of the own character, in one row of his card. It is hidden while there are none.
void BuildPlayerEffects(const HudContext& c, ToolkitUI::Parent hero);

}  // namespace orvessa
