#pragma once

#include "session/game_session.h"
#include "state/friends/relation_requests.h"

namespace orvessa::senders {

inline Task<bool> ChallengeDuel(GameSession& session, std::string_view target, bool party) {
  return session.SendWorld(MainRelationRequests::DuelStart(target, party));
}

inline Task<bool> AnswerDuel(GameSession& session, bool party, bool accepted) {
  return session.SendWorld(MainRelationRequests::DuelAnswer(party, accepted));
}

inline Task<bool> SurrenderDuel(GameSession& session) {
  return session.SendWorld(MainRelationRequests::DuelSurrender());
}

}  // namespace orvessa::senders
