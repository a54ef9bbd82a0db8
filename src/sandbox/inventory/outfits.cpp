/*
 * Builds lists of item ids for outfits and turns such lists into the equipment that a body shows.
 */
#include "sandbox/inventory/outfits.h"

#include <algorithm>

#include "sample_game/items.h"

namespace orvessa::sandbox {

std::vector<int> SetOf(sample::Outfit outfit) {
  const sample::ArmorSet& set = sample::ArmorSets()[int(outfit)];
  return {set.chest, set.legs, set.gloves, set.feet};
}

std::vector<int> OutfitOf(sample::Outfit outfit, int cloak, std::vector<int> more) {
  std::ranges::copy(SetOf(outfit), std::back_inserter(more));
  // Relies on the cloaks having consecutive ids: 2 means SeaCloak + 2.
  if (cloak >= 0) more.push_back(sample::item::SeaCloak + cloak);
  return more;
}

std::vector<int> OutfitOf(const sample::OtherPlayer& player) {
  return OutfitOf(player.outfit, player.cloak,
                  {std::ranges::find(sample::Items(), player.weaponFamily, &sample::Item::family)->id});
}

Snapshot<EquipmentAppearance> Wearing(const std::vector<int>& itemIds) {
  EquipmentAppearance::Ids display{};
  for (const int id : itemIds) {
    const sample::Item* item = sample::FindItem(id);
    // Unknown and unwearable ids are skipped. Of two items for one slot, the later wins, and
    // unfilled slots keep 0.
    if (item && item->IsWorn()) display[int(item->slot)] = id;
  }
  return std::make_shared<const EquipmentAppearance>(display, EquipmentAppearance::Ids{});
}

}  // namespace orvessa::sandbox
