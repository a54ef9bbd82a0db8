#include "sandbox/packets/commerce_packets.h"

#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/packet_fields.h"

namespace orvessa::packets {
namespace {

constexpr int Complete = 0, Header = 1, List = 2;
constexpr int Removed = 2, Changed = 3;
constexpr int HidesLevel = 0x10;

WireWriter Merchant(MerchantWindow window) { return Begin(CommerceOpcode::MerchantWindow).D(std::int32_t(window)); }

void WritePrices(WireWriter& w, const PricedItems& rows, bool refund) {
  w.H(int(rows.size()));
  for (const PricedItem& row : rows) {
    w.B(ItemRecords({row.item}));
    if (refund) w.D(row.refundIndex);
    w.Q(row.price);
  }
}

int WarehouseOpcode(bool deposit) { return deposit ? CommerceOpcode::Deposit : CommerceOpcode::Withdraw; }

}  // namespace

Bytes MerchantBuyList(std::int64_t money, std::int32_t listId, int slots, const PricedItems& goods) {
  WireWriter w = Merchant(MerchantWindow::BuyList).Q(money).D(listId).D(slots);
  WritePrices(w, goods, /*refund=*/false);
  return w.Bytes();
}

Bytes MerchantSellLists(int slots, const PricedItems& sell, const PricedItems& refund, bool completed) {
  WireWriter w = Merchant(MerchantWindow::SellLists).D(slots);
  WritePrices(w, sell, /*refund=*/false);
  WritePrices(w, refund, /*refund=*/true);
  return w.C(completed).Bytes();
}

Bytes WarehouseStart(bool deposit, int type, std::int64_t money, int slots, int count) {
  return Begin(WarehouseOpcode(deposit)).C(Header).H(type).Q(money).D(slots).D(count).Bytes();
}

Bytes WarehouseList(bool deposit, int type, int slots, const std::vector<InventoryItem>& items) {
  WireWriter w = Begin(WarehouseOpcode(deposit)).C(List);
  deposit ? w.D(type) : w.H(0).D(slots);
  w.D(int(items.size()));
  for (const InventoryItem& item : items) {
    w.B(ItemRecords({item})).D(item.objectId);
    if (!deposit) w.D(0).D(0);
  }
  return w.Bytes();
}

Bytes TradeInvitation(std::int32_t partner) { return Words(CommerceOpcode::TradeInvitation, {partner}); }

Bytes TradeStart(std::int32_t partner, int level) {
  WireWriter w = Begin(CommerceOpcode::TradeStart).C(Header).D(partner);
  level > 0 ? w.C(0).C(level) : w.C(HidesLevel);
  return w.Bytes();
}

Bytes TradeAvailable(const std::vector<InventoryItem>& items) {
  const int count = int(items.size());
  return Begin(CommerceOpcode::TradeStart).C(List).D(count).D(count).B(ItemRecords(items)).Bytes();
}

Bytes TradeOffer(bool own, const std::vector<InventoryItem>& added) {
  return Begin(own ? CommerceOpcode::OwnOffer : CommerceOpcode::OtherOffer)
      .C(Complete)
      .D(int(added.size()))
      .B(ItemRecords(added))
      .Bytes();
}

Bytes TradeChangesStart(int count) { return Begin(CommerceOpcode::TradeAvailability).C(Header).D(count).Bytes(); }

Bytes TradeChanges(const std::vector<InventoryItem>& items) {
  const int count = int(items.size());
  WireWriter w = Begin(CommerceOpcode::TradeAvailability).C(List).D(count).D(count);
  for (const InventoryItem& item : items) w.H(item.count == 0 ? Removed : Changed).B(ItemRecords({item}));
  return w.Bytes();
}

Bytes TradeConfirmed(bool own) {
  return Words(own ? CommerceOpcode::OwnConfirmed : CommerceOpcode::OtherConfirmed, {});
}

Bytes TradeDone(bool completed) { return Words(CommerceOpcode::TradeDone, {completed}); }

}  // namespace orvessa::packets
