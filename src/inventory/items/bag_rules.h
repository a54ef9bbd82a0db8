#pragma once

#include <span>
#include <string>
#include <vector>

#include "state/inventory/inventory_skills_store.h"

// How the bag is sorted and filtered, what is worn where, and what may be done with an item.
namespace orvessa {

enum BagTab : int { BagAll, BagEquipment, BagSupplies, BagResources, BagOther, BagQuests, BagCrystallize };

BagTab BagCategory(const InventoryItem& item);
// Items that are worn belong to no tab.
bool InBagTab(const InventoryItem& item, BagTab tab);
// Returns the worn items first, then sorts by item id and object id.
std::vector<Snapshot<InventoryItem>> SortedItems(const InventorySkillsStore& bag);
int CrystallizeLevel(const InventorySkillsStore& bag);

bool ItemDroppable(const InventoryItem& item);
bool ItemDestroyable(const InventoryItem& item);
bool ItemUsable(const InventoryItem& item);
// Formats a count like "1.5к".
std::string ShortCount(std::int64_t count);
// Formats a count like "1.5K".
std::string ShortcutCount(std::int64_t count);

struct EquipmentPosition {
  static constexpr int Gap = -1;

  const char* label;  // a source text
  int number;         // follows the label, unless it is 0
  int slot;           // of the paper doll
  // Identifies the item while the server has not sent the slots. 0 if several positions use the same body part.
  std::uint64_t bodyMask;
  std::string_view glyph;
  int holder = Gap;  // position of the item that makes this position available

  static EquipmentPosition At(int position);
  // Returns the positions in display order, with gaps.
  static std::span<const int> Page(int page);
  std::string Label() const;
  const InventoryItem* Equipped(const InventorySkillsStore& bag, std::int32_t playerId) const;
  bool Shown(const InventorySkillsStore& bag, std::int32_t playerId) const;
};

}  // namespace orvessa
