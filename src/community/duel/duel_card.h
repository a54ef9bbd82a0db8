#pragma once

#include "state/duel/duel_store.h"
#include "windows/frame/game_window.h"

namespace orvessa {

struct DuelCard {
  const DuelStore& store;  // must outlive the card
  std::function<std::optional<double>()> secondsLeft;
  AsyncAction surrender;
};

// Adds the card with the opponents and the clock to the HUD, under the target. It is visible during a duel.
void BuildDuelCard(WindowSlot& slot, ToolkitUI::Parent hud, DuelCard card);

}  // namespace orvessa
