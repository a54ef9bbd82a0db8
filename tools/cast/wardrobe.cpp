/*
 * Maps item numbers to carved models through two switches, one for armor and one for things held
 * in the hand. An item without a case gives an empty result, not an error, and WornShape builds on
 * that by asking both switches and merging whatever comes back.
 */
#include "cast/wardrobe.h"

#include "cast/clothes.h"
#include "cast/head.h"
#include "cast/paints.h"
#include "cast/weapons.h"
#include "sample_game/items.h"

namespace modelling::cast {

using namespace paints;
namespace item = sample::item;

// A list, because one item can need several models: the helmet has a cap and a separate neck
// guard, each with its own letter and mesh name.
std::vector<Garment> ArmorOf(int itemId) {
  switch (itemId) {
    case 0: return {{"l", "Starter.Trousers", Trousers(0x756c5c)}};
    // The same colours as the default coat in TravellerClothes; change both, or the picture of the
    // traveller no longer matches the item.
    case item::TravellerCoat: return {{"u", "Traveller.Coat", Coat(0x9a8a6c, Rust)}};
    case item::TravellerTrousers: return {{"l", "Traveller.Trousers", Trousers(Charcoal)}};
    case item::TravellerGloves: return {{"g", "Traveller.Gloves", Gloves(LightLeather, Leather, 0xab8560)}};
    case item::TravellerBoots: return {{"b", "Traveller.Boots", Boots(Leather, LightLeather)}};
    case item::GuardCuirass: return {{"u", "Guard.Cuirass", Cuirass(Navy)}};
    case item::GuardGreaves: return {{"l", "Guard.Greaves", Greaves()}};
    case item::GuardGauntlets: return {{"g", "Guard.Gauntlets", Gloves(DarkSteel, Steel, OldBrass)}};
    case item::GuardBoots: return {{"b", "Guard.Boots", Boots(0x8b9699, Steel)}};
    case item::ScholarRobe: return {{"u", "Scholar.Robe", Robe(0x6c4f8f, Brass)}};
    case item::ScholarTrousers: return {{"l", "Scholar.Trousers", Trousers(0x2e2a44)}};
    case item::ScholarGloves: return {{"g", "Scholar.Gloves", Gloves(0x8f78b8, Violet, Brass)}};
    case item::ScholarShoes: return {{"b", "Scholar.Shoes", Shoes(Violet, Brass)}};
    case item::SeaCloak: return {{"c", "Cloak.Sea", Cloak(Sea, Rust)}};
    case item::EmberCloak: return {{"c", "Cloak.Ember", Cloak(Ember, DarkLeather)}};
    case item::MossCloak: return {{"c", "Cloak.Moss", Cloak(Moss, Leather)}};
    // Under a hood only the cap is worn.
    case item::Helmet: return {{"t", "Guard.Helmet", HelmetCap()}, {"a", "Guard.NeckGuard_m001", HelmetNeckGuard()}};
    case item::Hood: return {{"a", "Traveller.Hood_m001", Hood(Sea)}};
    case item::Mask: return {{"e", "Feast.Mask", Mask()}};
    default: return {};
  }
}

Shape WeaponOf(int itemId) {
  switch (itemId) {
    case item::HarbourSword: return Sword(0xc9ccc6, Brass, 0.76f);
    case item::TideBlade: return Sword(0x7fb5b0, Steel, 0.84f);
    case item::Greatsword: return Greatsword();
    // One blade of the pair, as the shape is for a single hand. At 0.62 it is the shortest of the
    // three made by Sword.
    case item::TwinBlades: return Sword(0xc6d4e2, 0xd2a445, 0.62f);
    case item::Knuckles: return Knuckles();
    case item::Spear: return Spear();
    case item::Bow: return Bow();
    case item::Staff: return Staff();
    case item::FishingRod: return FishingRod();
    case item::Lantern: return Lantern();
    case item::Ostra: return Purse();
    default: return {};
  }
}

// For the helmet, WeaponOf gives an empty shape and ArmorOf gives two garments, which end up in
// one shape. Letters and mesh names are dropped, so this suits a figure in one piece, not the
// separate files of garments.
Shape WornShape(int itemId) {
  Shape whole = WeaponOf(itemId);
  for (const Garment& piece : ArmorOf(itemId)) Put(whole, piece.shape);
  return whole;
}

}  // namespace modelling::cast
