/*
 * Sends party invitations, answers, membership changes and loot votes through SendWorld. Other
 * players are addressed by name, not by object id.
 */
#pragma once

#include "session/game_session.h"
#include "state/party/party_requests.h"

namespace orvessa::senders {

// The loot rule is part of the invitation; RequestPartyLootRule asks for another one in a separate
// request.
inline Task<bool> InviteParty(GameSession& session, std::string_view name, std::int32_t rule) {
  return session.SendWorld(PartyRequests::Invite(name, rule));
}

inline Task<bool> AnswerParty(GameSession& session, bool accepted) {
  return session.SendWorld(PartyRequests::Answer(accepted));
}

inline Task<bool> LeaveParty(GameSession& session) { return session.SendWorld(PartyRequests::Leave()); }

inline Task<bool> KickParty(GameSession& session, std::string_view name) {
  return session.SendWorld(PartyRequests::Kick(name));
}

inline Task<bool> ChangePartyLeader(GameSession& session, std::string_view name) {
  return session.SendWorld(PartyRequests::Leader(name));
}

inline Task<bool> RequestPartyLootRule(GameSession& session, std::int32_t rule) {
  return session.SendWorld(PartyRequests::LootRule(rule));
}

// Answers a loot vote, which has its own request; AnswerParty must not be used for it.
inline Task<bool> AnswerPartyLootVote(GameSession& session, bool accepted) {
  return session.SendWorld(PartyRequests::LootVote(accepted));
}

}  // namespace orvessa::senders
