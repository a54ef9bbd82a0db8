/*
 * Thin senders that turn a private store operation into one world request: three build it from the
 * store kind, while the last sends bytes made beforehand, and each hands back the task of
 * SendWorld as it is.
 */
#pragma once

#include "session/game_session.h"
#include "state/private_stores/private_stores_requests.h"

namespace orvessa::senders {

inline Task<bool> ManagePrivateStore(GameSession& session, PrivateStoreKind kind) {
  return session.SendWorld(PrivateStoresRequests::Manage(kind));
}

inline Task<bool> QuitPrivateStore(GameSession& session, PrivateStoreKind kind) {
  return session.SendWorld(PrivateStoresRequests::Quit(kind));
}

inline Task<bool> SetPrivateStoreMessage(GameSession& session, PrivateStoreKind kind, const std::string& title) {
  return session.SendWorld(PrivateStoresRequests::Message(kind, title));
}

// `confirmed` is the request of a confirmed quote.
inline Task<bool> SubmitPrivateStore(GameSession& session, const Bytes& confirmed) {
  return session.SendWorld(confirmed);
}

}  // namespace orvessa::senders
