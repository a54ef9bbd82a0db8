#pragma once

#include "hud/combat/combat_context.h"

namespace orvessa {

// Adds the row of actions on another player. Its buttons do nothing once that player is no longer the target.
void BuildTargetSocialOptions(const CombatContext& c, ToolkitUI::Parent options, const WorldEntity& player);

}  // namespace orvessa
