/*
 * Sends general world requests, such as picking up, restarting, answering questions and pinging.
 * The packets come from several builders, but they all leave through SendWorld, whose task is
 * returned.
 */
#pragma once

#include "session/conversation/session_requests.h"
#include "session/game_session.h"
#include "state/messages/cinema.h"
#include "state/world/door.h"
#include "state/world/world_requests.h"

namespace orvessa::senders {

// To be sent when a region of the world has been loaded.
inline Task<bool> Appearing(GameSession& session) { return session.SendWorld(WorldActionRequests::Appearing()); }

inline Task<bool> PickUp(GameSession& session, const GroundItem& item, WorldPosition origin) {
  return session.SendWorld(WorldActionRequests::Pickup(item, origin));
}

// The builder receives the death options along with the chosen type, so pass the options that the
// choice was made from.
inline Task<bool> RestartAt(GameSession& session, const DeathOptions& options, std::int32_t type) {
  return session.SendWorld(WorldActionRequests::Restart(options, type));
}

inline Task<bool> AnswerConfirmation(GameSession& session, const ServerConfirmation& value, bool accept) {
  return session.SendWorld(WorldActionRequests::Answer(value, accept));
}

// The confirmation builds its own answer, unlike in AnswerConfirmation, where a separate builder
// receives the confirmation.
inline Task<bool> AnswerDoor(GameSession& session, const DoorConfirmation& confirmation, bool accept) {
  return session.SendWorld(confirmation.Answer(accept));
}

inline Task<bool> SyncCinema(GameSession& session) { return session.SendWorld(CinemaStore::SyncRequest()); }

inline Task<bool> Ping(GameSession& session) { return session.SendWorld(SessionRequests::Ping()); }

}  // namespace orvessa::senders
