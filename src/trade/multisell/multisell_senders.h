/*
 * Has the store make the request for an offer and an amount, and passes it to the session.
 */
#pragma once

#include "session/game_session.h"
#include "state/multisell/multisell_store.h"

namespace orvessa::senders {

inline Task<bool> ChooseMultiSell(GameSession& session, const MultiSellStore& store, std::int32_t entryId,
                                  std::int64_t amount) {
  return session.SendWorld(store.Choose(entryId, amount));
}

}  // namespace orvessa::senders
