/*
 * Keeps count of a warehouse's used slots and of the items stacked there. Of counts a full list,
 * Deposited and Withdrawn adjust the result by each move, and Save and Load carry it between runs
 * under a key for each place.
 */
#include "trade/shop/warehouse_fill.h"

#include "runtime/preferences.h"
#include "runtime/text.h"
#include "trade/shop/commerce_cart.h"

namespace orvessa {

std::string WarehouseFill::Place::Key() const { return Concat("mobile.warehouse.used.", owner, '.', type); }

// Reads a stored text like "3|100,200": the slots in use, and the items with a stack.
std::optional<WarehouseFill> WarehouseFill::Load(const Place& place) {
  if (!place.IsKnown()) return std::nullopt;
  const std::string text = Prefs().GetText(place.Key());
  const std::size_t bar = text.find('|');
  const auto used = bar == text.npos ? std::nullopt : ParseDigits<int>(std::string_view(text).substr(0, bar));
  if (!used) return std::nullopt;
  WarehouseFill fill{.used = *used};
  for (const std::string_view id : Split(std::string_view(text).substr(bar + 1), ',')) {
    // Ids that do not parse are skipped, while an unreadable slot count above rejects the whole
    // text.
    if (const auto itemId = ParseDigits<std::int32_t>(id)) fill.stacks.insert(*itemId);
  }
  return fill;
}

WarehouseFill WarehouseFill::Of(const std::vector<InventoryItem>& stored) {
  WarehouseFill fill{.used = int(stored.size())};
  for (const InventoryItem& item : stored) {
    if (CommerceCart::Stackable(item)) fill.stacks.insert(item.itemId);
  }
  return fill;
}

void WarehouseFill::Save(const Place& place) const {
  if (!place.IsKnown()) return;
  std::vector<std::string> ids;
  for (const std::int32_t id : stacks) ids.push_back(Concat(id));
  Prefs().Set(place.Key(), Concat(std::max(0, used), '|', Join(ids, ",")));
  Prefs().Save();
}

// An item that joins a stack takes no slot.
void WarehouseFill::Deposited(const InventoryItem& item) {
  // With stacks {100} and 3 used, another stackable 100 leaves 3, a stackable 200 makes 4. Items
  // that do not stack add one and stay out of the set.
  used += !CommerceCart::Stackable(item) || stacks.insert(item.itemId).second;
}

void WarehouseFill::Withdrawn(const InventoryItem& item, std::int64_t count) {
  // Taking only part of a stack frees no slot.
  if (count < item.count) return;
  used = std::max(0, used - 1);
  if (CommerceCart::Stackable(item)) stacks.erase(item.itemId);
}

}  // namespace orvessa
