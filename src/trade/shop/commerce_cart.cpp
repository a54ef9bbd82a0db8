/*
 * Holds what the player has chosen in a shop or warehouse and turns it into the rows of a request.
 * Follow copies the store's current rows, indexes them by key and empties the choice whenever the
 * content changes. Select, ToggleGoods and TakeOut then edit `chosen`, and totals, slots and the
 * request are worked out from it by looking each key up again. What a key stands for depends on
 * the deal, so a choice must not outlive its tab; Open clears it.
 */
#include "trade/shop/commerce_cart.h"

#include <algorithm>

#include "protocol/localization.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr std::int64_t LargestCount = std::numeric_limits<std::int32_t>::max();

}  // namespace

bool CommerceCart::Follow() {
  if (contentSeen == store.ContentRevision()) return false;
  // Must come before the rows are picked, or a shop that only buys from the player would show the
  // wrong tab.
  if (store.Kind() == CommerceKind::Shop && SellsOnly() && tab == ShopTab::Buy) tab = ShopTab::Sell;
  contentSeen = store.ContentRevision();
  if (store.Kind() == CommerceKind::Shop) {
    rows = tab == ShopTab::Buy ? store.Buy() : tab == ShopTab::Sell ? store.Sell() : store.Refund();
  } else {
    const std::int64_t price = store.Kind() == CommerceKind::Deposit ? DepositFee : 0;
    PricedItems listed;
    if (store.IsWarehouse()) {
      for (const InventoryItem& item : *store.Available()) listed.push_back({.item = item, .price = price});
    }
    rows = std::make_shared<const PricedItems>(std::move(listed));
  }
  places.clear();
  // emplace keeps the first row if two share a key.
  for (std::size_t i = 0; i < rows->size(); ++i) places.emplace(KeyOf((*rows)[i]), i);
  Clear();
  return true;
}

void CommerceCart::Open(ShopTab next) {
  tab = next;
  // Makes the next Follow load the rows of the new tab although the store's content is the same.
  contentSeen = -1;
  Clear();
}

std::int32_t CommerceCart::KeyOf(const PricedItem& row) const {
  return ShopBuying() ? row.item.itemId : ShopRefund() ? row.refundIndex : row.item.objectId;
}

const PricedItem* CommerceCart::Find(std::int32_t key) const {
  const auto found = places.find(key);
  return found == places.end() ? nullptr : &(*rows)[found->second];
}

PricedItems CommerceCart::VisibleRows() const {
  // A row chosen in full leaves the list: of 5 pieces, choosing 5 hides it and choosing 3 does
  // not. Goods to buy and refunds always stay.
  PricedItems visible = *rows;
  if (!ShopBuying() && !ShopRefund())
    std::erase_if(visible, [this](const PricedItem& row) { return Chosen(KeyOf(row)) > 0 && StockLeft(row) == 0; });
  return visible;
}

std::vector<const PricedItem*> CommerceCart::ChosenRows() const {
  std::vector<const PricedItem*> found;
  for (const auto& [key, amount] : chosen) {
    if (const PricedItem* row = Find(key)) found.push_back(row);
  }
  std::ranges::sort(found);  // the order of the list
  return found;
}

std::int64_t CommerceCart::Chosen(std::int32_t key) const {
  const std::int64_t* amount = chosen.Find(key);
  return amount ? *amount : 0;
}

void CommerceCart::Select(std::int32_t key, std::int64_t count) {
  const PricedItem* row = Find(key);
  if (!row) throw ArgumentError(L::T("Предмет отсутствует в списке сервера"));
  // A refund is taken back whole, whatever count was asked for.
  if (ShopRefund()) count = row->item.count;
  const bool units = BuysUnits(row->item);
  // Rows taken by everything else. If 7 are in use, 3 of them by this item's units, 4 remain, and
  // choosing 5 units needs 9 in all. The new count replaces the old one, so its rows must not be
  // counted twice.
  const std::int64_t others = Slots() - (units ? Chosen(key) : Chosen(key) > 0);
  // Single units become rows of their own, and the rows of a request are limited.
  const bool fits = count <= Maximum(*row) && others + (units ? count : 1) <= CommerceStore::MaximumRows;
  if (count < 1 || !fits) throw ArgumentError(L::T("Количество превышает доступное"));
  chosen.Set(key, count);
}

void CommerceCart::ToggleGoods(const PricedItem& row) {
  const std::int32_t key = KeyOf(row);
  const std::int64_t inDeal = Chosen(key);
  // Units grow by one with each press. Other goods go in and out: all of the stock at a warehouse,
  // one piece in a shop.
  if (BuysUnits(row.item)) return Select(key, inDeal + 1);
  if (inDeal > 0) return TakeOut(key);
  Select(key, store.IsWarehouse() ? Maximum(row) : 1);
}

void CommerceCart::TakeOut(std::int32_t key) {
  const PricedItem* row = Find(key);
  // Units leave one at a time; the last one removes the entry, so no amount of 0 stays behind.
  if (row && BuysUnits(row->item) && Chosen(key) > 1) {
    --chosen[key];
  } else {
    chosen.Remove(key);
  }
}

std::int64_t CommerceCart::Maximum(const InventoryItem& item, bool unlimitedStock) {
  // A negative count also means unlimited stock.
  return unlimitedStock || item.count < 0 ? LargestCount : std::min(item.count, LargestCount);
}

std::int64_t CommerceCart::StockLeft(const PricedItem& row) const {
  return std::max<std::int64_t>(0, row.item.count - Chosen(KeyOf(row)));
}

std::int64_t CommerceCart::LineTotal(const PricedItem& row, std::int64_t count) const {
  // Here the price is for the whole row: a refund of 10 pieces at 500 comes to 500, a purchase of
  // 10 at 500 to 5000.
  const bool whole = ShopRefund() || store.Kind() == CommerceKind::Deposit;
  return MultiplySaturating(row.price, whole ? 1 : count);
}

std::int64_t CommerceCart::Total() const {
  std::int64_t total = 0;
  for (const auto& [key, amount] : chosen) {
    if (const PricedItem* row = Find(key)) total = AddSaturating(total, LineTotal(*row, amount));
  }
  return total;
}

std::int64_t CommerceCart::Slots() const {
  std::int64_t slots = 0;
  for (const auto& [key, amount] : chosen) {
    const PricedItem* row = Find(key);
    // Three units of one item and a stack of 100 make 4 slots.
    slots += row && BuysUnits(row->item) ? amount : 1;
  }
  return slots;
}

std::vector<TransactionQuantity> CommerceCart::Request() const {
  std::vector<TransactionQuantity> request;
  for (const auto& [key, amount] : chosen) {
    const PricedItem* row = Find(key);
    // One row that is gone or has too little stock fails the whole request, so a partial choice is
    // not sent.
    if (!row || amount > Maximum(*row))
      throw ArgumentError(store.IsWarehouse() ? L::T("Список склада изменился") : L::T("Список товаров изменился"));
    if (BuysUnits(row->item)) {
      // An amount of 3 becomes three rows of 1, matching what Slots counted.
      request.insert(request.end(), amount, {key, 1, row->item.itemId});
    } else {
      request.push_back({key, amount, row->item.itemId});
    }
  }
  if (request.empty()) throw ArgumentError(L::T("Выберите предметы"));
  return request;
}

}  // namespace orvessa
