#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// Adds the player's own effects and penalties to the hero's card, in one row. The row is hidden while there are none.
void BuildPlayerEffects(const HudContext& c, ToolkitUI::Parent hero);

}  // namespace orvessa
