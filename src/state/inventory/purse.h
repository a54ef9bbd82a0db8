#pragma once

#include "state/inventory/inventory_skills_state.h"

namespace orvessa {

// The character's money. Some servers tell it only when it changes: until then the sum that came with a list counts.
inline std::int64_t PurseOf(const InventorySkillsState& bag, std::int64_t listed) {
  return bag.Ostra() > 0 || bag.OccupiedSlots() > 0 ? bag.Ostra() : listed;
}

}  // namespace orvessa
