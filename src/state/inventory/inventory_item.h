#pragma once

#include <cstdint>

#include "protocol/wire_reader.h"
#include "runtime/collections.h"

namespace orvessa {

// As many records as fit into a network frame.
inline constexpr int MaximumInventoryItems = 1456;

// One item. Every list of items on the wire uses this record: inventories, shops, mail.
struct InventoryItem {
  static constexpr int SmallestRecord = 45;
  static constexpr std::uint8_t QuestItemType = 3;

  std::int32_t objectId = 0;  // 0 only in a catalog
  std::int32_t itemId = 0;
  std::int64_t count = 0;  // -1 only in a catalog
  std::uint8_t location = 0, type = 0, customType = 0;
  bool equipped = false;
  std::uint64_t bodyPart = 0;  // 0 for an item that cannot be worn
  std::uint16_t enchant = 0;
  std::int32_t manaMinutes = 0, remainingSeconds = 0;
  std::int32_t augmentation1 = 0, augmentation2 = 0, augmentation3 = 0;

  // `product`: the record is a row of a catalog, not an item that somebody owns.
  static InventoryItem Read(WireReader& reader, bool product);

  bool IsQuestItem() const { return type == QuestItemType && !equipped; }
  bool operator==(const InventoryItem&) const = default;
};

// Items by object id. An unchanged item keeps its snapshot from one map to the next.
using ItemMap = OrderedMap<std::int32_t, Snapshot<InventoryItem>>;

// The change that precedes each record of an inventory update.
struct ItemChange {
  static constexpr int SmallestRecord = 2 + InventoryItem::SmallestRecord;
  enum Kind : int { Unchanged, Added, Modified, Removed };
};

// Reads `count` owned items.
ItemMap ReadItemMap(WireReader& reader, int count, const char* duplicateRule);
// Reads `count` changes and applies them to `items` in their order.
ItemMap ReadChangedItems(WireReader& reader, int count, ItemMap items, const char* kindRule);

}  // namespace orvessa
