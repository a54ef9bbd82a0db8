/*
 * Holds the constant tables of trade, namely wares, exchanges and shop articles, and computes what
 * an item sells for. The rows name items by id, so an id used here needs a row in Items() for
 * FindItem() to find it. Callers get views of the tables, which live as long as the program.
 */
#include "sample_game/market.h"

namespace orvessa::sample {
namespace {

// Only the pearl and the earring set the second field of their row; the others take its default.
constexpr Ware Counter[] = {
    {item::HealingPotion},
    {item::ManaPotion},
    {item::Bread},
    {item::ScrollOfReturn},
    {item::Lantern},
    {item::TravellerBoots},
    {item::TravellerCoat},
    {item::TravellerTrousers},
    {item::TravellerGloves},
    {item::Bait},
    {item::FishingRod},
    {item::Soulshot},
    {item::Spiritshot},
    {item::HarbourSword},
    {item::Knuckles},
    {item::Spear},
    {item::Bow},
    {item::Staff},
    {item::CourageDraught},
    {item::SwiftnessPotion},
    {item::ScrollOfRevival},
    {item::Flax},
    {item::IronOre},
    {item::Pearl, 3},
    {item::DuskEarring, 1},
    {item::CopperRing},
    {item::Hood},
};

// A row has two lists of items and then a flag, which is written only where it is false. The lists
// vary in length: the one for 80 crab shells has two items in front, and the one for bread has
// nothing in its second list, so code that reads them must not count on a first entry.
constexpr Exchange Barter[] = {
    {{{item::HealingPotion, 5}}, {{item::CrabShell, 2}}},
    {{{item::ManaPotion, 5}}, {{item::GullFeather, 10}, {item::Wormwood, 3}}},
    {{{item::TravellerCoat, 1}}, {{item::WolfPelt, 6}, {item::Flax, 10}, {item::Ostra, 500}}, false},
    {{{item::SeaCloak, 1}}, {{item::WolfPelt, 12}, {item::Pearl, 1}}, false},
    {{{item::HarbourSword, 1, 3}}, {{item::HarbourSword, 1}, {item::IronOre, 20}, {item::CrystalD, 8}}, false},
    {{{item::Parcel, 1}}, {{item::BoarTusk, 4}}},
    {{{item::Pearl, 1}, {item::Herring, 1}}, {{item::CrabShell, 80}}},
    {{{item::Lantern, 1}}, {{item::ClanReputation, 200}}, false},
    {{{item::Bread, 1}}, {}, false},
    {{{item::CrystalC, 1}}, {{item::CrystalD, 4}}},
};

// The first number is the id and must stay unique. Fields go by position: the two zeros in rows 3
// and 9 hold places so that the last number lands in its own field, and shorter rows take the
// defaults for what they leave out.
constexpr ShopArticle Articles[] = {
    {1, 1, item::WeaponScroll, 1, 5400, 2, 10},
    {2, 1, item::ArmorScroll, 5, 5700},
    {3, 1, item::LifeStone, 1, 5000, 0, 0, 20},
    {4, 2, item::HealingPotion, 50, 1900, 1},
    {5, 2, item::ManaPotion, 50, 2500},
    {6, 2, item::SwiftnessPotion, 10, 2400, 4},
    {7, 2, item::ScrollOfReturn, 10, 3600},
    {8, 3, item::AmberRing, 1, 70'000},
    {9, 3, item::DuskEarring, 1, 260'000, 0, 0, 40},
    {10, 4, item::CubWhistle, 1, 3000, 3},
    {11, 4, item::Mask, 1, 2400},
    {12, 5, item::Parcel, 3, 1400, 2, 7},
    {13, 5, item::Bait, 100, 190},
};

}  // namespace

std::span<const Ware> ShopWares() { return Counter; }

// Half the price is rounded down: 75 gives 37, and 1 gives 0. A quest item yields 0 whatever its
// price. CrystalCount() starts from the same half, so changing the share here alone makes selling
// and breaking up differ in worth.
std::int64_t SellingPrice(const Item& item) { return item.kind == ItemKind::Quest ? 0 : item.price / 2; }

std::span<const Exchange> Exchanges() { return Barter; }
std::span<const ShopArticle> ShopArticles() { return Articles; }

}  // namespace orvessa::sample
