#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "sample_game/text.h"

namespace orvessa::sample {

// Ids below 9001 and above 9999 are defined by the client.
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

// The places of the paper doll. Earrings and rings also have a second place, the next number.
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

// The model of an item, and its two colours (0xRRGGBB).
struct ItemLook {
  std::string_view form;
  std::uint32_t color = 0, trim = 0;
};

struct Item {
  int id = 0;
  ItemKind kind = ItemKind::Other;
  Text name, description;
  ItemLook look;
  std::int64_t price = 0;  // price in a shop; 0: not for sale
  int weight = 0;
  Grade grade = Grade::None;

  Slot slot = Slot::None;
  std::string_view family{};  // family of a held item: 1HS 2HS Dual Fist Pole Bow FishingRod shield
  int attack = 0, magicAttack = 0, attackSpeed = 0, critical = 0;
  int defence = 0, magicDefence = 0;
  int criticalSkill = 0;  // cast on a critical hit

  int restoresHp = 0, restoresMp = 0, restoresCp = 0;
  int skill = 0;  // cast when it is used
  int reuseSeconds = 0;
  bool opens = false;  // usable in a way that the fields above do not describe

  bool IsWorn() const { return slot != Slot::None; }
  bool Stacks() const { return !IsWorn(); }
  bool IsUsable() const { return IsWorn() || opens || skill > 0 || restoresHp + restoresMp + restoresCp > 0; }
  bool TakesBothHands() const { return slot == Slot::RightHand && family != "1HS"; }
  // The two fields of an item in packets.
  std::uint8_t WireType() const;
  std::uint64_t BodyPart() const;
};

std::span<const Item> Items();
// Returns null for an unknown id.
const Item* FindItem(int id);

struct ArmorSet {
  std::string_view name;
  int chest, legs, gloves, feet;
  int skill;  // active while the whole set is worn
};
std::span<const ArmorSet> ArmorSets();

struct ItemAmount {
  int itemId;
  int least, most = least;
  int chance = 10'000;  // in hundredths of a percent
};
// Returns the possible contents of an item that can be opened. Empty for all others.
std::span<const ItemAmount> ContentsOf(int itemId);

// Returns the crystal of a grade that has crystals.
constexpr int CrystalOf(Grade grade) {
  return grade == Grade::R ? item::CrystalR : item::CrystalD + static_cast<int>(grade) - static_cast<int>(Grade::D);
}
// Returns how many crystals an item yields when it is broken up; 0 for one without a grade.
int CrystalCount(const Item& item);
// The price of melting a life stone into an item: crystals of the item's grade, and money. Removing the stone costs the
// same amount of money. Zero for grades below C.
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

// Returns how much one enchantment level adds to each attack or defence value of the item.
inline int EnchantStep(const Item& item) {
  return item.kind == ItemKind::Weapon ? 1 + static_cast<int>(item.grade) : 1;
}

}  // namespace orvessa::sample
