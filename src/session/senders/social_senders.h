/*
 * Sends friend, quest and clan requests through SendWorld. Invitations and removals name the
 * friend, while answers carry only a yes or no.
 */
#pragma once

#include "session/game_session.h"
#include "state/friends/social_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestFriends(GameSession& session) { return session.SendWorld(SocialRequests::Friends()); }

inline Task<bool> InviteFriend(GameSession& session, std::string_view name) {
  return session.SendWorld(SocialRequests::InviteFriend(name));
}

// Carries no name, so the answer itself does not tell which invitation is meant. The same holds
// for AnswerClan.
inline Task<bool> AnswerFriend(GameSession& session, bool accepted) {
  return session.SendWorld(SocialRequests::AnswerFriend(accepted));
}

inline Task<bool> RemoveFriend(GameSession& session, std::string_view name) {
  return session.SendWorld(SocialRequests::RemoveFriend(name));
}

inline Task<bool> RequestQuests(GameSession& session) { return session.SendWorld(SocialRequests::Quests()); }

inline Task<bool> RequestClan(GameSession& session) { return session.SendWorld(SocialRequests::Clan()); }

// Asks about the clan with the given id; RequestClan takes none.
inline Task<bool> RequestPledgeInfo(GameSession& session, std::int32_t clanId) {
  return session.SendWorld(SocialRequests::PledgeInfo(clanId));
}

inline Task<bool> AnswerClan(GameSession& session, bool accepted) {
  return session.SendWorld(SocialRequests::AnswerClan(accepted));
}

}  // namespace orvessa::senders
