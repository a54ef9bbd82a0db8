/*
 * Builds the duel requests and hands them to the session's world connection; the bool of
 * `SendWorld` comes back through the returned task.
 */
#pragma once

#include "session/game_session.h"
#include "state/friends/relation_requests.h"

namespace orvessa::senders {

inline Task<bool> ChallengeDuel(GameSession& session, std::string_view target, bool party) {
  return session.SendWorld(RelationRequests::DuelStart(target, party));
}

inline Task<bool> AnswerDuel(GameSession& session, bool party, bool accepted) {
  return session.SendWorld(RelationRequests::DuelAnswer(party, accepted));
}

inline Task<bool> SurrenderDuel(GameSession& session) { return session.SendWorld(RelationRequests::DuelSurrender()); }

}  // namespace orvessa::senders
