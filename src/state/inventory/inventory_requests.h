#pragma once

#include <cstdint>

#include "state/inventory/inventory_item.h"
#include "state/inventory/inventory_records.h"
#include "state/world/world_position.h"

namespace orvessa {

struct InventorySkillRequests {
  static Bytes Inventory();
  static Bytes Skills();
  static Bytes UseItem(std::int32_t objectId, bool control);
  static Bytes Unequip(std::int32_t slot);
  static Bytes GroundSkill(WorldPosition point, std::int32_t skillId, bool control, bool shift);
  static Bytes Cast(std::int32_t skillId, bool control, bool shift);
  // `index` is one of the cells that the player arranges.
  static Bytes RegisterShortcut(ShortcutKind kind, std::int32_t index, std::int32_t id, std::uint16_t level,
                                std::uint16_t sublevel);
  static Bytes DeleteShortcut(std::int32_t index);
};

// The two requests for any cell of the bar. The caller must have checked the cell and the kind.
struct ShortcutRequests {
  static Bytes Register(const KnownShortcut& shortcut);
  static Bytes Delete(std::int32_t index);
};

struct InventoryItemActions {
  static void Validate(const InventoryItem& item, std::int64_t count);
  static Bytes Drop(const InventoryItem& item, std::int64_t count, WorldPosition playerPosition);
  static Bytes Destroy(const InventoryItem& item, std::int64_t count);
  static Bytes Crystallize(const InventoryItem& item, std::int64_t count);
};

// Shots and potions that are used automatically.
struct SupplyRequests {
  static constexpr std::int32_t HpSlot = 277;  // the shortcut cell of the HP potion

  static Bytes Shot(std::int32_t itemId, std::int32_t group, bool enabled);
  static Bytes HpPotion(std::int32_t objectId);
  static Bytes ResourceSettings(std::int32_t cpId, std::int32_t cpPercent, bool cpOn, std::int32_t mpId,
                                std::int32_t mpPercent, bool mpOn);
  // True when a gauge that is not full has dropped to the percentage.
  static bool NeedsPotion(double current, double maximum, std::int32_t percent);
};

}  // namespace orvessa
