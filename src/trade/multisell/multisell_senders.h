#pragma once

#include "session/game_session.h"
#include "state/multisell/multisell_state.h"

namespace orvessa::senders {

inline Task<bool> ChooseMultiSell(GameSession& session, const MainMultiSellState& state, std::int32_t entryId,
                                  std::int64_t amount) {
  return session.SendWorld(state.Choose(entryId, amount));
}

}  // namespace orvessa::senders
