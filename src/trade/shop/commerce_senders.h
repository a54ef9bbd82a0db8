#pragma once

#include "session/game_session.h"
#include "state/shop/commerce_requests.h"

namespace orvessa::senders {

using Transaction = std::vector<TransactionQuantity>;

inline Task<bool> BuyItems(GameSession& session, std::int32_t listId, const Transaction& rows) {
  return session.SendWorld(MainCommerceRequests::Buy(listId, rows));
}

inline Task<bool> SellItems(GameSession& session, std::int32_t listId, const Transaction& rows) {
  return session.SendWorld(MainCommerceRequests::Sell(listId, rows));
}

inline Task<bool> RefundItems(GameSession& session, std::int32_t listId, const std::vector<std::int32_t>& indices) {
  return session.SendWorld(MainCommerceRequests::Refund(listId, indices));
}

inline Task<bool> WarehouseItems(GameSession& session, bool deposit, const Transaction& rows) {
  return session.SendWorld(MainCommerceRequests::Warehouse(deposit, rows));
}

inline Task<bool> InviteTrade(GameSession& session, std::int32_t partner) {
  return session.SendWorld(MainCommerceRequests::InviteTrade(partner));
}

inline Task<bool> AnswerTrade(GameSession& session, bool accept) {
  return session.SendWorld(MainCommerceRequests::AnswerTrade(accept));
}

inline Task<bool> AddTradeItem(GameSession& session, std::int32_t partner, const TransactionQuantity& row) {
  return session.SendWorld(MainCommerceRequests::AddTrade(partner, row));
}

inline Task<bool> ConfirmTrade(GameSession& session, bool accept) {
  return session.SendWorld(MainCommerceRequests::ConfirmTrade(accept));
}

inline Task<bool> CloseShop(GameSession& session) { return session.SendWorld(MainCommerceRequests::CloseShop()); }

}  // namespace orvessa::senders
