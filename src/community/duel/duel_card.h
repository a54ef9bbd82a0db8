#pragma once

#include "state/duel/duel_state.h"
#include "windows/frame/game_window.h"

namespace orvessa {

struct DuelCard {
  const MainDuelState& store;  // outlives the card
  std::function<std::optional<double>()> secondsLeft;
  AsyncAction surrender;
};

// The opponents and the clock, on the HUD under the target. It shows itself while there is a duel.
void BuildDuelCard(WindowSlot& slot, ToolkitUI::Parent hud, DuelCard card);

}  // namespace orvessa
