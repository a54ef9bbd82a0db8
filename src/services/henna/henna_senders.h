#pragma once

#include "session/game_session.h"
#include "state/henna/henna_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestHennaDrawList(GameSession& session) {
  return session.SendWorld(MainHennaRequests::DrawList());
}

inline Task<bool> RequestHennaRemoveList(GameSession& session) {
  return session.SendWorld(MainHennaRequests::RemoveList());
}

inline Task<bool> RequestHennaDrawInfo(GameSession& session, std::int32_t symbolId) {
  return session.SendWorld(MainHennaRequests::DrawInfo(symbolId));
}

inline Task<bool> RequestHennaRemoveInfo(GameSession& session, std::int32_t symbolId) {
  return session.SendWorld(MainHennaRequests::RemoveInfo(symbolId));
}

inline Task<bool> DrawHenna(GameSession& session, std::int32_t symbolId) {
  return session.SendWorld(MainHennaRequests::Draw(symbolId));
}

}  // namespace orvessa::senders
