/*
 * Binds each enchanting request to the session: a function builds the request from its arguments
 * and returns the task of SendWorld, whose bool the caller awaits. As free functions that take the
 * session first, they can be handed to FailureOf by name, or be wrapped in a lambda. They keep no
 * state and do not begin anything in the stores, so callers do that beforehand.
 */
#pragma once

#include "session/game_session.h"
#include "state/enchant/item_enchant_requests.h"
#include "state/enchant/multi_enchant_store.h"

namespace orvessa::senders {

inline Task<bool> SelectItemEnchantTarget(GameSession& session, std::int32_t objectId) {
  return session.SendWorld(ItemEnchantRequests::Target(objectId));
}

inline Task<bool> EnchantItem(GameSession& session, const ItemEnchantStore& store) {
  return session.SendWorld(ItemEnchantRequests::Enchant(store));
}

inline Task<bool> CancelItemEnchant(GameSession& session) { return session.SendWorld(ItemEnchantRequests::Cancel()); }

inline Task<bool> PutItemEnchantScroll(GameSession& session, std::int32_t scrollObjectId, std::int32_t targetObjectId) {
  return session.SendWorld(ItemEnchantRequests::Scroll(scrollObjectId, targetObjectId));
}

inline Task<bool> RequestItemEnchantFailReward(GameSession& session, std::int32_t objectId) {
  return session.SendWorld(ItemEnchantRequests::FailReward(objectId));
}

inline Task<bool> StartMultiEnchant(GameSession& session, std::int32_t scrollObjectId) {
  return session.SendWorld(MultiEnchantRequests::Start(scrollObjectId));
}

// The span does not own the ids, so the caller's list has to outlive this call.
inline Task<bool> CheckMultiEnchantList(GameSession& session, std::span<const std::int32_t> objectIds) {
  return session.SendWorld(MultiEnchantRequests::Check(objectIds));
}

inline Task<bool> RunMultiEnchant(GameSession& session, std::span<const std::int32_t> objectIds) {
  return session.SendWorld(MultiEnchantRequests::Enchant(objectIds));
}

}  // namespace orvessa::senders
