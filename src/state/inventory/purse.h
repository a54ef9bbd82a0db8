#pragma once

#include "state/inventory/inventory_skills_store.h"

namespace orvessa {

// The character's money, for a window whose list came with a sum of its own (`listed`). That sum is used only while the
// store knows of no money: the purse has not been reported, and there is no money in the bag.
inline std::int64_t PurseOf(const InventorySkillsStore& bag, std::int64_t listed) {
  return bag.Ostra() > 0 || bag.OccupiedSlots() > 0 ? bag.Ostra() : listed;
}

}  // namespace orvessa
