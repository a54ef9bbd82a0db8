/*
 * Turns the equipment blocks of packets into checked values for players and NPCs. The two player
 * readers collect ids in wire order through slot lists and pass both arrays to the constructor, so
 * decoded values obey the same rules as values built directly. NPC equipment is read into an
 * immutable shared snapshot, and an absent component yields one common empty instance.
 */
#include "state/world/equipment_appearance.h"

#include "state/packet_checks.h"

namespace orvessa {

EquipmentAppearance::EquipmentAppearance(std::span<const std::int32_t> displayIds,
                                         std::span<const std::int32_t> visualIds) {
  Demand(displayIds.size() == SlotCount && visualIds.size() == SlotCount, "Equipment appearance slot count");
  for (int slot = 0; slot < SlotCount; ++slot) {
    Demand(displayIds[slot] >= 0 && visualIds[slot] >= 0, "Negative equipment appearance id");
    display[slot] = displayIds[slot];
    visual[slot] = visualIds[slot];
  }
}

// The ids start at zero, so a slot missing from the list counts as empty, and Effective then falls
// back to the worn item. The order of the list is the order on the wire: with CharacterVisualSlots
// the third id lands in slot 14, not in slot 9.
EquipmentAppearance::Ids EquipmentAppearance::ReadSlots(WireReader& reader, std::span<const int> slots) {
  Ids ids{};
  for (const int slot : slots) ids[slot] = reader.D();
  return ids;
}

EquipmentAppearance EquipmentAppearance::Selection(WireReader& reader) {
  Ids worn;
  for (auto& id : worn) id = reader.D();
  return {worn, ReadSlots(reader, SelectionVisualSlots)};
}

EquipmentAppearance EquipmentAppearance::Character(WireReader& reader) {
  Demand(reader.H() == DisplaySectionSize, "Character equipment section size");
  const Ids worn = ReadSlots(reader, CharacterDisplaySlots);
  for (int i = 0; i < AugmentationCount; ++i) {
    // A section size includes its own two bytes, so 14 leaves 12 to skip. In the same way 50 is 2
    // plus twelve ids of 4 bytes, and 42 is 2 plus ten ids.
    Demand(reader.H() == AugmentationSize, "Character augmentation section size");
    reader.Skip(AugmentationSize - 2);
  }
  reader.Skip(1);  // armour enchant
  Demand(reader.H() == VisualSectionSize, "Character visual section size");
  return {worn, ReadSlots(reader, CharacterVisualSlots)};
}

NpcEquipmentAppearance::NpcEquipmentAppearance(std::int32_t rightHandItemId, std::int32_t chestItemId,
                                               std::int32_t leftHandItemId, bool componentPresent)
    : rightHandItemId(rightHandItemId),
      chestItemId(chestItemId),
      leftHandItemId(leftHandItemId),
      componentPresent(componentPresent) {
  Demand(rightHandItemId >= 0 && chestItemId >= 0 && leftHandItemId >= 0, "Negative NPC equipment item ID");
  // The combined bits are zero only if all three ids are zero.
  Demand(componentPresent || (rightHandItemId | chestItemId | leftHandItemId) == 0,
         "Absent NPC equipment component must be empty");
}

const Snapshot<NpcEquipmentAppearance>& NpcEquipmentAppearance::Empty() {
  static const auto empty = std::make_shared<const NpcEquipmentAppearance>(0, 0, 0, false);
  return empty;
}

Snapshot<NpcEquipmentAppearance> NpcEquipmentAppearance::Read(WireReader& reader, bool present) {
  if (!present) return Empty();
  // Declarators in one statement are evaluated from left to right, which keeps the wire order. As
  // arguments of the call below, the three reads could happen in a different order.
  const std::int32_t rightHand = reader.D(), chest = reader.D(), leftHand = reader.D();
  return std::make_shared<const NpcEquipmentAppearance>(rightHand, chest, leftHand, true);
}

}  // namespace orvessa
