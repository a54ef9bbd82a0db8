#pragma once

#include <vector>

#include "sample_game/cast.h"
#include "state/world/equipment_appearance.h"

// Lists of item ids that go together.
namespace orvessa::sandbox {

// The four pieces of a set of armor.
std::vector<int> SetOf(sample::Outfit outfit);
// With one of the three cloaks, or none for a negative number, and with what is held.
std::vector<int> OutfitOf(sample::Outfit outfit, int cloak, std::vector<int> more);
std::vector<int> OutfitOf(const sample::OtherPlayer& player);

// Each item in its slot.
Snapshot<EquipmentAppearance> Wearing(const std::vector<int>& itemIds);

}  // namespace orvessa::sandbox
