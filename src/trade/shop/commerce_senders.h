/*
 * Turns each commerce action into a world request through CommerceRequests and passes it to
 * GameSession::SendWorld, whose Task<bool> goes back to the caller unchanged. The functions keep
 * no state and check nothing, so valid ranges, the right moment and the rule of one outstanding
 * request are the caller's concern.
 */
#pragma once

#include "session/game_session.h"
#include "state/shop/commerce_requests.h"

namespace orvessa::senders {

using Transaction = std::vector<TransactionQuantity>;

inline Task<bool> BuyItems(GameSession& session, std::int32_t listId, const Transaction& rows) {
  return session.SendWorld(CommerceRequests::Buy(listId, rows));
}

inline Task<bool> SellItems(GameSession& session, std::int32_t listId, const Transaction& rows) {
  return session.SendWorld(CommerceRequests::Sell(listId, rows));
}

// A refund names entries by index and carries no counts, unlike buying and selling.
inline Task<bool> RefundItems(GameSession& session, std::int32_t listId, const std::vector<std::int32_t>& indices) {
  return session.SendWorld(CommerceRequests::Refund(listId, indices));
}

// The flag alone gives the direction; neither a list id nor a warehouse type goes along.
inline Task<bool> WarehouseItems(GameSession& session, bool deposit, const Transaction& rows) {
  return session.SendWorld(CommerceRequests::Warehouse(deposit, rows));
}

inline Task<bool> InviteTrade(GameSession& session, std::int32_t partner) {
  return session.SendWorld(CommerceRequests::InviteTrade(partner));
}

inline Task<bool> AnswerTrade(GameSession& session, bool accept) {
  return session.SendWorld(CommerceRequests::AnswerTrade(accept));
}

inline Task<bool> AddTradeItem(GameSession& session, std::int32_t partner, const TransactionQuantity& row) {
  return session.SendWorld(CommerceRequests::AddTrade(partner, row));
}

inline Task<bool> ConfirmTrade(GameSession& session, bool accept) {
  return session.SendWorld(CommerceRequests::ConfirmTrade(accept));
}

inline Task<bool> CloseShop(GameSession& session) { return session.SendWorld(CommerceRequests::CloseShop()); }

}  // namespace orvessa::senders
