/*
 * Sends the block list, contact and friend message requests: RelationRequests builds the packet
 * and the session's SendWorld sends it. The functions are not coroutines, so the packet is built
 * during the call and the session's task is returned as it is. They check neither names nor the
 * connection; callers do that first.
 */
#pragma once

#include "session/game_session.h"
#include "state/friends/relation_requests.h"

namespace orvessa::senders {

inline Task<bool> BlockPlayer(GameSession& session, std::string_view name) {
  return session.SendWorld(RelationRequests::RequestBlock(RelationRequests::Block, name));
}

inline Task<bool> UnblockPlayer(GameSession& session, std::string_view name) {
  return session.SendWorld(RelationRequests::RequestBlock(RelationRequests::Unblock, name));
}

// Shares its builder with blocking and unblocking, but carries no name.
inline Task<bool> RequestBlockList(GameSession& session) {
  return session.SendWorld(RelationRequests::RequestBlock(RelationRequests::BlockList));
}

// The flag picks between two separate requests, so the caller states the wanted state instead of
// toggling it.
inline Task<bool> SetBlockAll(GameSession& session, bool blocked) {
  return session.SendWorld(
      RelationRequests::RequestBlock(blocked ? RelationRequests::BlockAll : RelationRequests::UnblockAll));
}

inline Task<bool> AddContact(GameSession& session, std::string_view name) {
  return session.SendWorld(RelationRequests::AddContact(name));
}

inline Task<bool> DeleteContact(GameSession& session, std::string_view name) {
  return session.SendWorld(RelationRequests::DeleteContact(name));
}

inline Task<bool> RequestContacts(GameSession& session) { return session.SendWorld(RelationRequests::ShowContacts()); }

inline Task<bool> SendFriendMessage(GameSession& session, std::string_view recipient, std::string_view message) {
  return session.SendWorld(RelationRequests::FriendSay(recipient, message));
}

}  // namespace orvessa::senders
