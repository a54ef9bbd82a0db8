#pragma once

#include "hud/combat/combat_context.h"

namespace orvessa {

// The row of what one can do with another player. Its buttons do nothing once he is no longer the target. A challenge
// folds the options: the card of the duel comes below them.
void BuildTargetSocialOptions(const CombatContext& c, ToolkitUI::Parent options, const WorldEntity& player,
                              ToolkitUI::Press fold);

}  // namespace orvessa
