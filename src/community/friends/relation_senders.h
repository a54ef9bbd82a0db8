#pragma once

#include "session/game_session.h"
#include "state/friends/relation_requests.h"

namespace orvessa::senders {

inline Task<bool> BlockPlayer(GameSession& session, std::string_view name) {
  return session.SendWorld(MainRelationRequests::RequestBlock(MainRelationRequests::Block, name));
}

inline Task<bool> UnblockPlayer(GameSession& session, std::string_view name) {
  return session.SendWorld(MainRelationRequests::RequestBlock(MainRelationRequests::Unblock, name));
}

inline Task<bool> RequestBlockList(GameSession& session) {
  return session.SendWorld(MainRelationRequests::RequestBlock(MainRelationRequests::BlockList));
}

inline Task<bool> SetBlockAll(GameSession& session, bool blocked) {
  return session.SendWorld(
      MainRelationRequests::RequestBlock(blocked ? MainRelationRequests::BlockAll : MainRelationRequests::UnblockAll));
}

inline Task<bool> AddContact(GameSession& session, std::string_view name) {
  return session.SendWorld(MainRelationRequests::AddContact(name));
}

inline Task<bool> DeleteContact(GameSession& session, std::string_view name) {
  return session.SendWorld(MainRelationRequests::DeleteContact(name));
}

inline Task<bool> RequestContacts(GameSession& session) {
  return session.SendWorld(MainRelationRequests::ShowContacts());
}

inline Task<bool> SendFriendMessage(GameSession& session, std::string_view recipient, std::string_view message) {
  return session.SendWorld(MainRelationRequests::FriendSay(recipient, message));
}

}  // namespace orvessa::senders
