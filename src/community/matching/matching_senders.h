/*
 * Turns party matching actions into requests built by PartyMatchingRequests and hands them to the
 * session's SendWorld. The functions keep no state and check no arguments, so the caller must
 * already have decided that the request is allowed. PartyMatchingWindow passes them as callables
 * to Perform and FailureOf. They are plain functions, not coroutines: the request is built during
 * the call, and the returned task is the one from SendWorld.
 */
#pragma once

#include "session/game_session.h"
#include "state/matching/matching_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestMatchingRooms(GameSession& session, std::int32_t location, std::int32_t levelMode) {
  return session.SendWorld(PartyMatchingRequests::List(location, levelMode));
}

// PartyMatchingWindow::Save passes 0 as id for a new room and the room's own id for a change.
inline Task<bool> ManageMatchingRoom(GameSession& session, std::int32_t id, const MatchingRoomSettings& settings) {
  return session.SendWorld(PartyMatchingRequests::Manage(id, settings));
}

inline Task<bool> JoinMatchingRoom(GameSession& session, std::int32_t id) {
  return session.SendWorld(PartyMatchingRequests::Join(id));
}

inline Task<bool> LeaveMatchingRoom(GameSession& session, std::int32_t id) {
  return session.SendWorld(PartyMatchingRequests::Leave(id));
}

inline Task<bool> DismissMatchingRoom(GameSession& session, std::int32_t id) {
  return session.SendWorld(PartyMatchingRequests::Dismiss(id));
}

inline Task<bool> KickMatchingMember(GameSession& session, std::int32_t id) {
  return session.SendWorld(PartyMatchingRequests::Kick(id));
}

inline Task<bool> RequestMatchingWaiters(GameSession& session, std::int32_t minLevel, std::int32_t maxLevel) {
  return session.SendWorld(PartyMatchingRequests::Waiting(minLevel, maxLevel));
}

inline Task<bool> InviteToMatchingRoom(GameSession& session, std::string_view name) {
  return session.SendWorld(PartyMatchingRequests::Invite(name));
}

inline Task<bool> AnswerMatchingRoom(GameSession& session, bool accepted) {
  return session.SendWorld(PartyMatchingRequests::Answer(accepted));
}

inline Task<bool> ExitMatchingWaiting(GameSession& session) {
  return session.SendWorld(PartyMatchingRequests::ExitWaiting());
}

}  // namespace orvessa::senders
