#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "state/inventory/inventory_item.h"
#include "state/messages/system_message.h"
#include "state/outstanding.h"

namespace orvessa {

class InventorySkillsStore;
struct PrivateStoreQuote;

struct PrivateStoreOpcode {
  enum : int { OwnSellList = 0xA0, SellList = 0xA1, OwnBuyList = 0xBD, BuyList = 0xBE };
};

enum class PrivateStoreKind : std::int32_t { Sell, Buy };
// The request that the server still has to answer: the own list for editing, another player's list, the opening and the
// closing of the own store, a purchase or a sale.
enum class PrivateStoreOperation { None, Manage, View, Start, Quit, Trade };

struct PrivateStoreRow {
  std::int32_t slot = 0;          // its place in the list, from 1
  std::int32_t selectedSlot = 0;  // for a candidate: slot of its row in the store; 0: none
  InventoryItem item;
  std::int64_t unitPrice = 0, referencePrice = 0;
  std::int64_t orderQuantity = 0;  // in a buying store: how many are still wanted

  bool operator==(const PrivateStoreRow&) const = default;
};
using PrivateStoreRows = std::vector<PrivateStoreRow>;

// The player's choice from one row.
struct PrivateStoreSelection {
  std::int32_t slot = 0;
  std::int64_t quantity = 0, unitPrice = 0;
};

// The stores that players keep while they sit: the own one and the one that is being looked at. Only one operation is
// out at a time; the caller sends its request when the Begin function has returned true. The generation distinguishes
// an operation from later ones.
class PrivateStoresStore {
 public:
  static constexpr int MaximumRows = 1236, MaximumCandidates = 2 * MaximumRows;
  static constexpr double AnswerSeconds = 12, TradeSeconds = 8;
  static constexpr std::int32_t UnknownOperation = -1;

  // Returns whether the packet was about stores. A DataError leaves the state unchanged. The signs of stores have to
  // reach WorldState as well, which keeps the titles of all actors.
  bool Apply(ByteSpan packet);
  // Observes packets that other parts of the game state own: the limits of storage, and what the own character does.
  void ObserveShared(ByteSpan packet);
  // `self` is the character who keeps the own store. Throws RangeError for an invalid id.
  void Show(std::int32_t self);
  void Close();
  void Reset();

  bool BeginManage(PrivateStoreKind kind, std::int32_t self, double now);
  bool BeginView(std::int32_t owner, double now);
  // Admits a quote that still fits the lists and the bag.
  bool BeginQuote(const std::shared_ptr<PrivateStoreQuote>& quote, const InventorySkillsStore& bag, double now);
  bool BeginQuit(double now);
  bool IsCurrentOperation(std::int64_t generation) const { return Pending() && operationGeneration == generation; }
  bool FailOperation(std::int64_t generation, std::string reason);
  void Fail(std::optional<std::string> reason = std::nullopt);

  void ObserveTitle(std::int32_t owner, PrivateStoreKind kind, std::string newTitle);
  void ObserveOwnOperation(std::int32_t owner, std::optional<std::int32_t> type);
  // To be called once a frame. Returns true when the lists have changed.
  bool Observe(double now, const InventorySkillsStore& bag, bool ownerOpen);
  bool ServerMessage(const SystemMessage& message);
  void CompleteTrade();

  PrivateStoreKind Kind() const { return kind; }
  bool Buys() const { return kind == PrivateStoreKind::Buy; }
  PrivateStoreOperation Operation() const { return operation.current; }
  bool Pending() const { return operation.Pending(); }
  bool Own() const { return own; }
  bool Packaged() const { return packaged; }
  bool Fresh() const { return fresh; }  // the lists are current: a deal may be priced on them
  bool Closed() const { return closed; }
  bool HasList() const { return hasList; }
  bool OwnerClosed() const { return ownerClosed; }
  std::int32_t SelfId() const { return selfId; }
  std::int32_t OwnerId() const { return ownerId; }
  std::int32_t OwnOperationType() const { return ownOperationType; }
  // True when the own character has a store that is open, or being set up.
  bool KeepsStore() const;
  bool SettingUp() const;
  bool LimitsKnown() const { return limitsKnown; }
  int Limit() const { return Buys() ? buyLimit : sellLimit; }  // most rows in the own store of this kind
  std::int64_t OstraAtList() const { return ostraAtList; }
  const std::string& Title() const { return title; }
  const std::string& Notice() const { return notice; }
  std::int64_t CompletedTrades() const { return completedTrades; }
  const Snapshot<PrivateStoreRows>& Rows() const { return rows; }
  const Snapshot<PrivateStoreRows>& Available() const { return available; }  // items that the own store could hold
  std::int64_t Revision() const { return revision; }
  std::int64_t ListRevision() const { return snapshot; }
  std::int64_t OperationGeneration() const { return operationGeneration; }

  bool operator==(const PrivateStoresStore&) const = default;

 private:
  // The first half of the own list, until the second has come.
  struct Header {
    std::int32_t owner = 0;
    bool package = false;
    std::int64_t ostra = 0;
    PrivateStoreRows selected;

    bool operator==(const Header&) const = default;
  };

  void ApplyOwnList(WireReader& reader, PrivateStoreKind listKind);
  void ApplyStaged(WireReader& reader, PrivateStoreKind listKind);
  void ApplyCandidates(WireReader& reader, PrivateStoreKind listKind);
  void ApplyViewedList(WireReader& reader, PrivateStoreKind listKind);
  void ApplySign(ByteSpan packet);
  bool Begin(PrivateStoreOperation next, std::int32_t owner, double now);
  void ClearPending();
  void EndWith(std::string text, bool stillFresh);
  void Publish(PrivateStoreRows nextRows, PrivateStoreRows nextAvailable);
  void FailUnanswered(const InventorySkillsStore& bag);

  // The store that is shown is the player's own (`own`) or another player's. It is in one of four states:
  //
  //   no list   -                     at first, during Manage and View, and when these two have failed
  //   current   hasList, fresh        no operation is pending; only in this state can Start and Trade begin
  //   outdated  hasList               during Start and Trade, when an operation has ended without a current list, and
  //                                   when the window has been closed
  //   gone      hasList, ownerClosed  another player's store that has closed or sold out
  //
  // Quit can be pending in all states but `current`. `closed` means that the window is closed. It goes with every state
  // and operation, and no Start or Trade begins while it is set.
  PrivateStoreKind kind = PrivateStoreKind::Sell;
  Outstanding<PrivateStoreOperation> operation{AnswerSeconds};
  std::int32_t expectedOwner = 0;
  bool own = false, packaged = false, fresh = false, closed = false, hasList = false, ownerClosed = false;
  std::int32_t selfId = 0, ownerId = 0, ownOperationType = UnknownOperation;
  bool limitsKnown = false;
  std::int32_t sellLimit = 0, buyLimit = 0;
  std::int64_t ostraAtList = 0;
  std::string title, notice;
  std::int64_t completedTrades = 0;
  Snapshot<PrivateStoreRows> rows = Empty(), available = Empty();
  std::optional<Header> staged;
  std::shared_ptr<PrivateStoreQuote> trade;
  std::int64_t ostraBeforeTrade = 0;
  std::int64_t revision = 0, snapshot = 0, operationGeneration = 0;

  static const Snapshot<PrivateStoreRows>& Empty();
};

}  // namespace orvessa
