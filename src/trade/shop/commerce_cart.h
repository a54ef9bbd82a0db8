#pragma once

#include <limits>
#include <unordered_map>

#include "state/shop/commerce_requests.h"
#include "state/shop/commerce_store.h"

namespace orvessa {

enum class ShopTab { Buy, Sell, Refund };

// The rows of a shop or a warehouse, and the amounts that the player has chosen. One request contains all of them. A
// row's key is the item id on the buying tab, the index on the refund tab, and the object id everywhere else.
class CommerceCart {
 public:
  static constexpr std::int64_t DepositFee = 30;  // for each row, whatever its count
  // Value of a sum that exceeds the range of numbers.
  static constexpr std::int64_t Beyond = std::numeric_limits<std::int64_t>::max();

  explicit CommerceCart(const CommerceStore& store) : store(store) {}

  // To be called once a frame. Returns true when the tab or the store's lists are new, which empties the cart.
  bool Follow();
  // Empties the cart.
  void Open(ShopTab next);
  ShopTab Tab() const { return tab; }
  // True when the merchant sells nothing.
  bool SellsOnly() const { return store.ListId() == CommerceRequests::DirectSellListId; }

  const Snapshot<PricedItems>& Rows() const { return rows; }
  // Returns the rows without the player's and the warehouse's items that are completely in the cart.
  PricedItems VisibleRows() const;
  std::int32_t KeyOf(const PricedItem& row) const;
  // Returns null when the list has no such row.
  const PricedItem* Find(std::int32_t key) const;
  std::vector<const PricedItem*> ChosenRows() const;  // in the order of the list
  std::int64_t Chosen(std::int32_t key) const;
  bool IsEmpty() const { return chosen.empty(); }
  int Size() const { return int(chosen.size()); }

  // Throws ArgumentError, with a message for the player, for an amount that the row does not allow.
  void Select(std::int32_t key, std::int64_t count);
  // Adds the item or, when it is already in the cart, removes it; an item bought by units is added once more.
  void ToggleGoods(const PricedItem& row);
  // Removes one unit of an item bought by units, else the whole row.
  void TakeOut(std::int32_t key);
  void Clear() { chosen = {}; }

  bool ShopBuying() const { return store.Kind() == CommerceKind::Shop && tab == ShopTab::Buy; }
  bool ShopRefund() const { return store.Kind() == CommerceKind::Shop && tab == ShopTab::Refund; }
  bool DealCostsMoney() const { return ShopBuying() || store.Kind() == CommerceKind::Deposit; }
  static bool Stackable(const InventoryItem& item) { return item.type >= InventoryItem::QuestItemType; }
  // True for items of which each unit is a row of the request, and takes a slot of its own.
  bool BuysUnits(const InventoryItem& item) const { return ShopBuying() && !Stackable(item); }
  static std::int64_t Maximum(const InventoryItem& item, bool unlimitedStock = false);
  static std::int64_t Maximum(const PricedItem& row) { return Maximum(row.item, row.unlimitedStock); }
  static bool ShowsStock(const PricedItem& row) { return !row.unlimitedStock && row.item.count > 1; }
  std::int64_t StockLeft(const PricedItem& row) const;
  // Both sums never overflow.
  std::int64_t LineTotal(const PricedItem& row, std::int64_t count) const;
  std::int64_t Total() const;
  // The slots that the chosen rows would take.
  std::int64_t Slots() const;

  // Throws ArgumentError when a chosen row has changed.
  std::vector<TransactionQuantity> Request() const;

 private:
  const CommerceStore& store;
  ShopTab tab = ShopTab::Buy;
  std::int64_t contentSeen = -1;  // -1: the tab is new
  Snapshot<PricedItems> rows = std::make_shared<const PricedItems>();
  std::unordered_map<std::int32_t, std::size_t> places;
  OrderedMap<std::int32_t, std::int64_t> chosen;
};

}  // namespace orvessa
