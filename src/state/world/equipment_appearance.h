#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "protocol/wire_reader.h"
#include "runtime/collections.h"

namespace orvessa {

// The equipment of a player: for each slot the worn item, and the item whose look it has.
class EquipmentAppearance {
 public:
  static constexpr int SlotCount = 60;
  using Ids = std::array<std::int32_t, SlotCount>;

  // The slots that the packets name, in their order on the wire.
  static constexpr std::array SelectionVisualSlots{7, 8, 9, 10, 11, 12, 14, 15, 16};
  static constexpr std::array CharacterDisplaySlots{0, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16};
  static constexpr std::array CharacterVisualSlots{7, 8, 14, 9, 10, 11, 12, 15, 16, 13};

  // The sections of another player's equipment begin with their sizes.
  static constexpr int DisplaySectionSize = 50, AugmentationSize = 14, VisualSectionSize = 42;
  static constexpr int AugmentationCount = 6;

  EquipmentAppearance() = default;
  EquipmentAppearance(std::span<const std::int32_t> displayIds, std::span<const std::int32_t> visualIds);

  // Reads the form used in the character list.
  static EquipmentAppearance Selection(WireReader& reader);
  // Reads the form used in another player's info, and skips the augmentations.
  static EquipmentAppearance Character(WireReader& reader);
  // Reads one id for each of `slots`; the other slots stay empty.
  static Ids ReadSlots(WireReader& reader, std::span<const int> slots);

  std::int32_t Display(int slot) const { return display.at(slot); }
  std::int32_t Visual(int slot) const { return visual.at(slot); }
  std::int32_t Effective(int slot) const { return Visual(slot) > 0 ? Visual(slot) : Display(slot); }

  bool Same(const EquipmentAppearance* other) const { return other && *this == *other; }
  bool operator==(const EquipmentAppearance&) const = default;

 private:
  Ids display{}, visual{};
};

// The items that an NPC holds and wears.
struct NpcEquipmentAppearance {
  NpcEquipmentAppearance(std::int32_t rightHandItemId, std::int32_t chestItemId, std::int32_t leftHandItemId,
                         bool componentPresent);

  static const Snapshot<NpcEquipmentAppearance>& Empty();
  static Snapshot<NpcEquipmentAppearance> Read(WireReader& reader, bool present);

  bool SameHands(const NpcEquipmentAppearance* other) const {
    return other && rightHandItemId == other->rightHandItemId && leftHandItemId == other->leftHandItemId;
  }

  std::int32_t rightHandItemId, chestItemId, leftHandItemId;
  bool componentPresent;
};

}  // namespace orvessa
