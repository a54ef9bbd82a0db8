/*
 * Builds the two freight requests, one for a recipient's item list and one for sending chosen
 * items, and returns the session's task for each send.
 */
#pragma once

#include "session/game_session.h"
#include "state/freight/freight_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestFreightItems(GameSession& session, std::int32_t recipientId) {
  return session.SendWorld(FreightRequests::Items(recipientId));
}

inline Task<bool> SendFreight(GameSession& session, std::int32_t recipientId,
                              const std::vector<FreightSelection>& items) {
  return session.SendWorld(FreightRequests::Send(recipientId, items));
}

}  // namespace orvessa::senders
