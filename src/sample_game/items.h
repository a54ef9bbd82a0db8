#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "sample_game/text.h"

namespace orvessa::sample {

// Those below 9001 and above 9999 are fixed by the client.
namespace item {
enum : int {
  Ostra = 57,
  Tessar = 91663,
  ClanReputation = 65336,
  GuestPoints = 65436,
  LampOil = 82305,
  FishermansKnot = 47562,

  HealingPotion = 1539,
  ManaPotion = 728,
  CourageDraught = 5591,
  GreatCourageDraught = 5592,
  Soulshot = 1467,
  Spiritshot = 3952,
  BeastSoulshot = 6645,
  BeastSpiritshot,
  BlessedBeastSpiritshot,

  CrystalD = 1458,
  CrystalC,
  CrystalB,
  CrystalA,
  CrystalS,
  CrystalR = 17371,
  LifeStone = 8723,
  GreatLifeStone = 8733,
  DyeOfStrength = 4445,
  DyeOfStamina,
  DyeOfWit,

  Bread = 9001,
  Herring,
  Wormwood,
  Flax,
  IronOre,
  WolfPelt,
  CrabShell,
  BoarTusk,
  GullFeather,
  Pearl,
  Bait,
  Parcel,
  WarehouseKey,
  KeepersLetter,
  CubWhistle,
  SwiftnessPotion,
  CubCollar,
  Rye,
  FlaxSeed,
  WormwoodSeed,
  RyeSeed,

  HarbourSword = 9101,
  TideBlade,
  Greatsword,
  TwinBlades,
  Knuckles,
  Spear,
  Bow,
  Staff,
  FishingRod,
  Lantern,

  TravellerCoat = 9201,
  TravellerTrousers,
  TravellerGloves,
  TravellerBoots,
  GuardCuirass = 9211,
  GuardGreaves,
  GuardGauntlets,
  GuardBoots,
  ScholarRobe = 9221,
  ScholarTrousers,
  ScholarGloves,
  ScholarShoes,
  SeaCloak = 9231,
  EmberCloak,
  MossCloak,
  Helmet = 9241,
  Hood,
  Mask,
  Belt,

  AmberRing = 9301,
  TideNecklace,
  DuskEarring,
  CopperRing,

  ScrollOfReturn = 9401,
  ScrollOfRevival,
  WeaponScroll,
  ArmorScroll,
  BlessedWeaponScroll,
  BreadRecipe = 9411,
  SwordRecipe,
  PotionRecipe,
  BaitRecipe,
  HelmetRecipe,
  SoulshotRecipe,
  Spellbook = 9421,
  KeepersCasket = 9431,
};
}  // namespace item

enum class ItemKind { Weapon, Armor, Jewel, Quest, Money, Supply, Resource, Other };
enum class Grade { None, D, C, B, A, S, R = 8 };

// The places of the paper doll. Earrings and rings have a second one, the next.
enum class Slot {
  None = -1,
  Ear = 1,
  Neck = 3,
  Finger = 4,
  Head = 6,
  RightHand,
  LeftHand,
  Gloves,
  Chest,
  Legs,
  Feet,
  Cloak,
  Hair = 15,
  Face,
  Belt = 30,
};

// Which carving shows a thing, and its two colours (0xRRGGBB).
struct ItemLook {
  std::string_view form;
  std::uint32_t color = 0, trim = 0;
};

struct Item {
  int id = 0;
  ItemKind kind = ItemKind::Other;
  Text name, description;
  ItemLook look;
  std::int64_t price = 0;  // in a shop; 0: not for sale
  int weight = 0;
  Grade grade = Grade::None;

  Slot slot = Slot::None;
  std::string_view family{};  // of what is held: 1HS 2HS Dual Fist Pole Bow FishingRod shield
  int attack = 0, magicAttack = 0, attackSpeed = 0, critical = 0;
  int defence = 0, magicDefence = 0;
  int criticalSkill = 0;  // cast on a critical hit

  int restoresHp = 0, restoresMp = 0, restoresCp = 0;
  int skill = 0;  // cast when it is used
  int reuseSeconds = 0;
  bool opens = false;  // used for something that the figures above do not tell

  bool IsWorn() const { return slot != Slot::None; }
  bool Stacks() const { return !IsWorn(); }
  bool IsUsable() const { return IsWorn() || opens || skill > 0 || restoresHp + restoresMp + restoresCp > 0; }
  bool TakesBothHands() const { return slot == Slot::RightHand && family != "1HS"; }
  // The two fields of an item on the wire.
  std::uint8_t WireType() const;
  std::uint64_t BodyPart() const;
};

std::span<const Item> Items();
// Null for an id that the game does not have.
const Item* FindItem(int id);

struct ArmorSet {
  std::string_view name;
  int chest, legs, gloves, feet;
  int skill;  // for wearing all of it
};
std::span<const ArmorSet> ArmorSets();

struct ItemAmount {
  int itemId;
  int least, most = least;
  int chance = 10'000;  // in hundredths of a percent
};
// What comes out of an item that is opened. Empty for most.
std::span<const ItemAmount> ContentsOf(int itemId);

// For a grade that has crystals.
constexpr int CrystalOf(Grade grade) {
  return grade == Grade::R ? item::CrystalR : item::CrystalD + static_cast<int>(grade) - static_cast<int>(Grade::D);
}
// What breaking an item into crystals yields; 0 for one without a grade.
int CrystalCount(const Item& item);
// What a smith takes for melting a life stone into an item: crystals of its grade, and money. Taking it out again costs
// as much money. Nothing for a grade below C.
struct MeltingFee {
  int crystals = 0, ostra = 0;
};
constexpr MeltingFee MeltingFeeOf(Grade grade) {
  const int step = static_cast<int>(grade) - static_cast<int>(Grade::D);
  return step < 1 ? MeltingFee{} : MeltingFee{2 * step, 1500 * step};
}
struct LifeStoneKind {
  int itemId, grade, playerLevel;
};
inline constexpr LifeStoneKind LifeStoneKinds[] = {{item::LifeStone, 0, 1}, {item::GreatLifeStone, 1, 20}};

// What one step of enchanting adds to each attack or defence that the item has.
inline int EnchantStep(const Item& item) {
  return item.kind == ItemKind::Weapon ? 1 + static_cast<int>(item.grade) : 1;
}

}  // namespace orvessa::sample
