/*
 * Builds the packets for teleporting and for reading or changing favourites and passes them to
 * SendWorld, whose task is returned for the caller to await or detach.
 */
#pragma once

#include "session/game_session.h"
#include "state/teleports/teleport_requests.h"

namespace orvessa::senders {

inline Task<bool> Teleport(GameSession& session, std::int32_t teleportId) {
  return session.SendWorld(TeleportRequests::Teleport(teleportId));
}

inline Task<bool> RequestTeleportFavorites(GameSession& session) {
  return session.SendWorld(TeleportRequests::Favorites());
}

inline Task<bool> SetTeleportFavorite(GameSession& session, std::int32_t teleportId, bool on) {
  return session.SendWorld(TeleportRequests::Favorite(teleportId, on));
}

}  // namespace orvessa::senders
