/*
 * Turns the five henna actions into packets built by HennaRequests and sends each through the
 * session. The task of SendWorld is returned as it is, so nothing is checked or retried here and
 * the caller has to await the result.
 */
#pragma once

#include "session/game_session.h"
#include "state/henna/henna_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestHennaDrawList(GameSession& session) { return session.SendWorld(HennaRequests::DrawList()); }

inline Task<bool> RequestHennaRemoveList(GameSession& session) {
  return session.SendWorld(HennaRequests::RemoveList());
}

inline Task<bool> RequestHennaDrawInfo(GameSession& session, std::int32_t symbolId) {
  return session.SendWorld(HennaRequests::DrawInfo(symbolId));
}

inline Task<bool> RequestHennaRemoveInfo(GameSession& session, std::int32_t symbolId) {
  return session.SendWorld(HennaRequests::RemoveInfo(symbolId));
}

inline Task<bool> DrawHenna(GameSession& session, std::int32_t symbolId) {
  return session.SendWorld(HennaRequests::Draw(symbolId));
}

}  // namespace orvessa::senders
