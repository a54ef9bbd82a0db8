/*
 * Sends the paid preview request for the selected items, built from the merchant's list in the
 * store, through the session's world connection.
 */
#pragma once

#include "session/game_session.h"
#include "state/try_on/try_on_requests.h"

namespace orvessa::senders {

inline Task<bool> PreviewMerchantItems(GameSession& session, const MerchantPreviewStore& store,
                                       MerchantPreviewStore::Selection selected) {
  return session.SendWorld(MerchantPreviewRequests::Preview(store, selected));
}

}  // namespace orvessa::senders
