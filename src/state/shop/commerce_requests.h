#pragma once

#include <span>

#include "state/requests.h"

namespace orvessa {

struct CommerceRequest {
  enum : int {
    InviteTrade = 0x1A,
    AddTradeItem = 0x1B,
    ConfirmTrade = 0x1C,
    Sell = 0x37,
    Deposit = 0x3B,
    Withdraw = 0x3C,
    Buy = 0x40,
    AnswerTrade = 0x55,
    Refund = Extended(0x73),
    CloseShop = Extended(0x74),
  };
};

// A row of a request. `id` is the item id for a purchase, and the object id for everything else.
struct TransactionQuantity {
  std::int32_t id = 0;
  std::int64_t count = 0;
  std::int32_t itemId = 0;  // used only by a sale
};

// Invalid requests throw ArgumentError, whose text is mostly for the player.
struct CommerceRequests {
  // Stands for the list when the merchant has nothing to sell.
  static constexpr std::int32_t DirectSellListId = 2147483647;
  static constexpr std::int32_t BoardSellListId = 9999;

  using Rows = std::span<const TransactionQuantity>;

  // The same item may occur in several rows.
  static Bytes Buy(std::int32_t listId, Rows rows);
  static Bytes Sell(std::int32_t listId, Rows rows);
  static Bytes Refund(std::int32_t listId, std::span<const std::int32_t> indices);
  static Bytes Warehouse(bool deposit, Rows rows);
  static Bytes InviteTrade(std::int32_t partner);
  static Bytes AnswerTrade(bool accept) { return BeginRequest(CommerceRequest::AnswerTrade).D(accept).Bytes(); }
  static Bytes AddTrade(std::int32_t partner, const TransactionQuantity& row);
  // `accept` = false ends the trade.
  static Bytes ConfirmTrade(bool accept) { return BeginRequest(CommerceRequest::ConfirmTrade).D(accept).Bytes(); }
  static Bytes CloseShop() { return BeginRequest(CommerceRequest::CloseShop).Bytes(); }
};

}  // namespace orvessa
