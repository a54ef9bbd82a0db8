#pragma once

#include <cstdint>

#include "measure/base.h"
#include "runtime/collections.h"

namespace orvessa {

struct KnownSkill {
  std::int32_t id = 0;
  std::uint16_t level = 0, subLevel = 0;
  std::int32_t reuseGroup = 0;
  bool passive = false, disabled = false, enchantable = false;

  bool IsUsable() const { return !passive && !disabled; }
  bool operator==(const KnownSkill&) const = default;
};

// A skill's reuse time at the moment of its packet.
struct SkillCooldown {
  std::int32_t reuseGroup = 0, level = 0, reuseSeconds = 0, remainingSeconds = 0;

  bool operator==(const SkillCooldown&) const = default;
};

struct ItemCooldown {
  std::int32_t itemId = 0, reuseGroup = 0, remainingSeconds = 0, totalSeconds = 0;

  bool operator==(const ItemCooldown&) const = default;
};

struct EquippedSlot {
  std::int32_t index = 0, objectId = 0, displayItemId = 0;
  std::int32_t augmentation1 = 0, augmentation2 = 0, augmentation3 = 0, visualItemId = 0;

  bool operator==(const EquippedSlot&) const = default;
};

enum class ShortcutKind : std::int32_t { None, Item, Skill, Action, Macro, Recipe, Bookmark };

// One cell of the shortcut bar.
struct KnownShortcut {
  static constexpr int PageSize = 12, PageCount = 26, CellCount = PageSize * PageCount;
  static constexpr int ArrangedCells = 10 * PageSize;  // the pages that the player fills

  ShortcutKind kind = ShortcutKind::None;
  std::int32_t index = 0;
  std::int32_t id = 0;  // id of the skill, action or macro; for an item its object id
  bool autoUse = false, enabled = false;
  std::uint16_t level = 0, subLevel = 0;
  std::int32_t reuseGroup = 0;
  std::int32_t augmentation1 = 0, augmentation2 = 0, augmentation3 = 0, visualItemId = 0;

  bool operator==(const KnownShortcut&) const = default;
};

using SkillMap = OrderedMap<std::int32_t, KnownSkill>;        // by skill id
using ShortcutMap = OrderedMap<std::int32_t, KnownShortcut>;  // by cell
using EquipmentMap = OrderedMap<std::int32_t, EquippedSlot>;  // by slot

// Returns whether both maps hold equal records under the same keys, in any order.
template <class Map>
bool SameRecords(const Map& a, const Map& b) {
  for (const auto& [key, record] : a) {
    const auto* other = b.Find(key);
    if (!other || *other != record) return false;
  }
  return a.size() == b.size();
}

}  // namespace orvessa
