#pragma once

#include "session/game_session.h"
#include "state/friends/social_requests.h"

namespace orvessa::senders {

inline Task<bool> RequestFriends(GameSession& session) { return session.SendWorld(MainSocialRequests::Friends()); }

inline Task<bool> InviteFriend(GameSession& session, std::string_view name) {
  return session.SendWorld(MainSocialRequests::InviteFriend(name));
}

inline Task<bool> AnswerFriend(GameSession& session, bool accepted) {
  return session.SendWorld(MainSocialRequests::AnswerFriend(accepted));
}

inline Task<bool> RemoveFriend(GameSession& session, std::string_view name) {
  return session.SendWorld(MainSocialRequests::RemoveFriend(name));
}

inline Task<bool> RequestQuests(GameSession& session) { return session.SendWorld(MainSocialRequests::Quests()); }

inline Task<bool> RequestClan(GameSession& session) { return session.SendWorld(MainSocialRequests::Clan()); }

inline Task<bool> RequestPledgeInfo(GameSession& session, std::int32_t clanId) {
  return session.SendWorld(MainSocialRequests::PledgeInfo(clanId));
}

inline Task<bool> AnswerClan(GameSession& session, bool accepted) {
  return session.SendWorld(MainSocialRequests::AnswerClan(accepted));
}

}  // namespace orvessa::senders
