#pragma once

#include <span>
#include <string>
#include <vector>

#include "state/inventory/inventory_skills_state.h"

// How the bag is sorted and filtered, what is worn where, and what may be done with an item.
namespace orvessa {

enum BagTab : int { BagAll, BagEquipment, BagSupplies, BagResources, BagOther, BagQuests, BagCrystallize };

BagTab BagCategory(const InventoryItem& item);
// What is worn is on none.
bool InBagTab(const InventoryItem& item, BagTab tab);
// What is worn first, then by item id and object id.
std::vector<Snapshot<InventoryItem>> SortedItems(const InventorySkillsState& bag);
int CrystallizeLevel(const InventorySkillsState& bag);

bool ItemDroppable(const InventoryItem& item);
bool ItemDestroyable(const InventoryItem& item);
bool ItemUsable(const InventoryItem& item);
// "1.5к"
std::string ShortCount(std::int64_t count);
// "1.5K"
std::string ShortcutCount(std::int64_t count);

struct EquipmentPosition {
  static constexpr int Gap = -1;

  const char* label;  // a source text
  int number;         // follows the label, unless it is 0
  int slot;           // of the paper doll
  // Finds the item while the server has not told the slots. 0 where several positions take the same body part.
  std::uint64_t bodyMask;
  std::string_view glyph;
  int holder = Gap;  // the position whose item brings this one

  static EquipmentPosition At(int position);
  // The positions in the order in which they are shown, with gaps.
  static std::span<const int> Page(int page);
  std::string Label() const;
  const InventoryItem* Equipped(const InventorySkillsState& bag, std::int32_t playerId) const;
  bool Shown(const InventorySkillsState& bag, std::int32_t playerId) const;
};

}  // namespace orvessa
