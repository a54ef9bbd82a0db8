/*
 * Joins the partial item lists into one table sorted by id, and derives packet fields and the
 * worth in crystals from its rows. FindItem() needs that order for its binary search, and
 * CrystalCount() needs FindItem() to price the crystals. The table is built on the first call of
 * Items() and does not change afterwards, so pointers to its rows stay valid.
 */
#include "sample_game/items.h"

#include <algorithm>
#include <vector>

#include "sample_game/item_lists.h"
#include "sample_game/skills.h"

namespace orvessa::sample {
namespace {

constexpr ArmorSet Sets[] = {
    {"traveller", item::TravellerCoat, item::TravellerTrousers, item::TravellerGloves, item::TravellerBoots,
     skill::TravellerSet},
    {"guard", item::GuardCuirass, item::GuardGreaves, item::GuardGauntlets, item::GuardBoots, skill::GuardSet},
    {"scholar", item::ScholarRobe, item::ScholarTrousers, item::ScholarGloves, item::ScholarShoes, skill::ScholarSet},
};

// A row without a chance is certain, as the default is 10'000. Otherwise 5000 is one time in two
// and 250 is 2.5 percent.
constexpr ItemAmount ParcelContents[] = {
    {item::HealingPotion, 2, 5}, {item::Flax, 3, 10, 5000}, {item::Pearl, 1, 1, 250}};
constexpr ItemAmount CasketContents[] = {
    {item::CrystalC, 1, 4}, {item::ArmorScroll, 1, 1, 3000}, {item::LifeStone, 1, 1, 1500}};

}  // namespace

std::uint8_t Item::WireType() const {
  // The kinds up to money have the order of the packets, where all other kinds are 5.
  return static_cast<std::uint8_t>(std::min(kind, ItemKind::Supply));
}

std::uint64_t Item::BodyPart() const {
  switch (slot) {
    case Slot::None: return 0;
    // Earrings have two places, so two bits are set, 1 and 2. Rings likewise have bits 4 and 5.
    case Slot::Ear: return 0x6;
    case Slot::Finger: return 0x30;
    case Slot::RightHand: return TakesBothHands() ? 0x4000 : 0x80;
    case Slot::Hair: return 0x40000;
    case Slot::Belt: return 0x1000'0000;
    // For these slots the number of the slot is the number of the bit: Chest is 10, which gives
    // 0x400. Hair and Belt have cases of their own because their bits differ from their numbers.
    default: return std::uint64_t{1} << static_cast<int>(slot);
  }
}

std::span<const Item> Items() {
  static const std::vector<Item> all = [] {
    std::vector<Item> items;
    for (const auto list : {SupplyList(), GoodsList(), WeaponList(), ClothesList(), JewelleryList()})
      items.insert(items.end(), list.begin(), list.end());
    std::ranges::sort(items, {}, &Item::id);
    return items;
  }();
  return all;
}

const Item* FindItem(int id) {
  const std::span<const Item> items = Items();
  const auto found = std::ranges::lower_bound(items, id, {}, &Item::id);
  return found != items.end() && found->id == id ? &*found : nullptr;
}

std::span<const ArmorSet> ArmorSets() { return Sets; }

std::span<const ItemAmount> ContentsOf(int itemId) {
  if (itemId == item::Parcel) return ParcelContents;
  if (itemId == item::KeepersCasket) return CasketContents;
  return {};
}

// Divides whole numbers and yields at least one crystal: an item priced 1000 gives 10 crystals if
// one costs 50. The crystal of each grade in use must be in the table with a price above zero,
// since the row found is dereferenced and its price is the divisor.
int CrystalCount(const Item& item) {
  if (item.grade == Grade::None) return 0;
  // The crystals are worth half the price of the item.
  return static_cast<int>(std::max<std::int64_t>(1, item.price / 2 / FindItem(CrystalOf(item.grade))->price));
}

}  // namespace orvessa::sample
