#pragma once

#include <vector>

#include "sample_game/cast.h"
#include "state/world/equipment_appearance.h"

// Lists of item ids that go together.
namespace orvessa::sandbox {

// The four pieces of a set of armor.
std::vector<int> SetOf(sample::Outfit outfit);
// Returns the set together with one of the three cloaks (a negative number: none) and the held items.
std::vector<int> OutfitOf(sample::Outfit outfit, int cloak, std::vector<int> more);
std::vector<int> OutfitOf(const sample::OtherPlayer& player);

// Returns the equipment with each item in its slot.
Snapshot<EquipmentAppearance> Wearing(const std::vector<int>& itemIds);

}  // namespace orvessa::sandbox
