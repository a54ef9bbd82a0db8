#pragma once

#include "state/shop/commerce_store.h"

// Merchants, warehouses and trades between players.
namespace orvessa::packets {

Bytes MerchantBuyList(std::int64_t money, std::int32_t listId, int slots, const PricedItems& goods);
// `completed`: the lists are the answer to a deal.
Bytes MerchantSellLists(int slots, const PricedItems& sell, const PricedItems& refund, bool completed);

// A warehouse is sent as a header followed by the list.
Bytes WarehouseStart(bool deposit, int type, std::int64_t money, int slots, int count);
Bytes WarehouseList(bool deposit, int type, int slots, const std::vector<InventoryItem>& items);

Bytes TradeInvitation(std::int32_t partner);
Bytes TradeStart(std::int32_t partner, int level);
Bytes TradeAvailable(const std::vector<InventoryItem>& items);
// Sends the whole offer in one packet. The counts are the added amounts.
Bytes TradeOffer(bool own, const std::vector<InventoryItem>& added);
// Changes are sent as an announcement followed by the changes. A count of 0 removes the item.
Bytes TradeChangesStart(int count);
Bytes TradeChanges(const std::vector<InventoryItem>& items);
Bytes TradeConfirmed(bool own);
Bytes TradeDone(bool completed);

}  // namespace orvessa::packets
