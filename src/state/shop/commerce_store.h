#pragma once

#include <optional>
#include <vector>

#include "state/inventory/inventory_item.h"
#include "state/opcodes.h"

namespace orvessa {

struct CommerceOpcode {
  enum : int {
    TradeStart = 0x14,
    OwnConfirmed = 0x15,
    OwnOffer = 0x1A,
    OtherOffer = 0x1B,
    TradeDone = 0x1C,
    Deposit = 0x41,
    Withdraw = 0x42,
    TradeInvitation = 0x70,
    TradeAvailability = 0x81,
    OtherConfirmed = 0x82,
    MerchantWindow = Extended(0xB9),
  };
};
// The field with which a merchant window packet begins.
enum class MerchantWindow : std::int32_t { BuyList, SellLists, Close, Taxes };

enum class CommerceKind { Closed, Shop, Deposit, Withdraw, TradeInvite, Trade };

// The effect of a packet on the player's business.
enum class CommerceNews {
  Other,
  Invitation,
  Begun,    // a new business has begun, so the player's selection for the previous one is void
  Settled,  // the player's last request has taken effect
  TradeEnded,
};

// A row of a shop.
struct PricedItem {
  InventoryItem item;
  std::int64_t price = 0;  // price of one piece; in the refund list, of the whole row
  bool unlimitedStock = false;
  std::int32_t refundIndex = -1;

  bool operator==(const PricedItem&) const = default;
};
using PricedItems = std::vector<PricedItem>;

// The only business that can be open at a time: a merchant's lists, a warehouse, or a trade with another player. Lists
// are replaced whole, never changed.
class CommerceStore {
 public:
  static constexpr int MaximumRows = 1400;
  enum TradeResult : std::int32_t { NoTrade = -1, TradeCancelled, TradeCompleted };

  // Returns nothing when the packet was not meant for this store. A DataError leaves the store unchanged.
  std::optional<CommerceNews> Apply(ByteSpan packet);
  void Reset();

  CommerceKind Kind() const { return now.kind; }
  bool IsWarehouse() const { return Kind() == CommerceKind::Deposit || Kind() == CommerceKind::Withdraw; }
  std::int64_t Revision() const { return revision; }
  std::int64_t ContentRevision() const { return contentRevision; }  // changes with the kind, the lists and the offers
  std::int64_t Money() const { return now.money; }                  // the character's money when the list was sent
  std::int32_t ListId() const { return now.listId; }
  std::int32_t InventorySlots() const { return now.inventorySlots; }
  std::int32_t WarehouseType() const { return IsWarehouse() ? now.warehouseType : 0; }  // 1 to 4
  std::int32_t PartnerId() const { return now.partnerId; }
  std::int32_t PartnerLevel() const { return now.partnerLevel; }
  // True while the list announced by the last header has not arrived.
  bool Pending() const { return now.pending; }
  bool OwnConfirmed() const { return now.ownConfirmed; }
  bool OtherConfirmed() const { return now.otherConfirmed; }
  TradeResult LastTradeResult() const { return now.lastTradeResult; }
  const Snapshot<PricedItems>& Buy() const { return now.buy; }
  const Snapshot<PricedItems>& Sell() const { return now.sell; }
  const Snapshot<PricedItems>& Refund() const { return now.refund; }
  // The items that the warehouse lists, or that the player may put into the trade.
  const Snapshot<std::vector<InventoryItem>>& Available() const { return now.available; }
  const InventoryItem* FindAvailable(std::int32_t objectId) const;
  const Snapshot<ItemMap>& OwnOffer() const { return now.own.items; }
  const Snapshot<ItemMap>& OtherOffer() const { return now.other.items; }
  // Both are true while an announced change has not arrived.
  bool OfferPending() const { return now.own.announced || now.other.announced; }
  bool AvailabilityPending() const { return now.announcedChanges.has_value(); }

  bool operator==(const CommerceStore&) const = default;

 private:
  enum class Change { None, Flags, Content };
  struct Outcome {
    Outcome(Change change, CommerceNews news = CommerceNews::Other) : change(change), news(news) {}
    Change change;
    CommerceNews news;
  };
  template <class T>
  static Snapshot<T> Fresh(T value = {}) {
    return std::make_shared<const T>(std::move(value));
  }

  // One side of a trade.
  struct Offer {
    Snapshot<ItemMap> items = Fresh<ItemMap>();
    std::optional<std::vector<InventoryItem>> announced;

    bool operator==(const Offer&) const = default;
  };
  struct Session {
    CommerceKind kind = CommerceKind::Closed;
    std::int64_t money = 0;
    std::int32_t listId = 0, inventorySlots = 0, warehouseType = 0, partnerId = 0, partnerLevel = 0;
    bool pending = false, ownConfirmed = false, otherConfirmed = false;
    TradeResult lastTradeResult = NoTrade;
    Snapshot<PricedItems> buy = Fresh<PricedItems>(), sell = buy, refund = buy;
    Snapshot<std::vector<InventoryItem>> available = Fresh<std::vector<InventoryItem>>();
    Offer own, other;
    std::optional<int> announcedChanges;

    bool operator==(const Session&) const = default;
  };

  void ClearExchange();
  Outcome Read(int opcode, WireReader& reader);
  Outcome ReadMerchant(WireReader& reader);
  Outcome ReadWarehouse(WireReader& reader, CommerceKind kind);
  Outcome ReadInvitation(WireReader& reader);
  Outcome ReadTradeStart(WireReader& reader);
  Outcome ReadOffer(WireReader& reader, Offer& side);
  Outcome ReadConfirmation(WireReader& reader, bool& confirmed);
  Outcome ReadAvailability(WireReader& reader);
  Outcome ReadTradeDone(WireReader& reader);

  Session now;
  std::int64_t revision = 0, contentRevision = 0;
};

}  // namespace orvessa
