/*
 * Equips a world with its features by calling one Add function for each. The macro declares that
 * function on the spot, so a name that has no definition shows up only when the program is linked.
 * It expands to two statements and uses a variable called world, so it fits only into a body like
 * the one below.
 */
#include "sandbox/world/feature.h"

// A feature's file ends in `void AddName(World& world) { world.Add<Name>(); }`, so it needs no header of its own.
#define FEATURE(Name)     \
  void Add##Name(World&); \
  Add##Name(world)

namespace orvessa::sandbox {

// Features are notified of everything in this order.
void AddFeatures(World& world) {
  FEATURE(BadRoad);
  FEATURE(Walking);
  FEATURE(Fighting);
  FEATURE(Skills);
  FEATURE(Spectacles);
  FEATURE(Loot);
  FEATURE(Inhabitants);
  FEATURE(Postures);
  FEATURE(Weather);
  FEATURE(Fixtures);
  FEATURE(Ferry);
  FEATURE(Angling);
  FEATURE(Pets);
  FEATURE(Zones);
  FEATURE(Bag);
  FEATURE(Luck);
  FEATURE(ItemUses);
  FEATURE(ShortcutBars);
  FEATURE(Macros);
  FEATURE(Shots);
  FEATURE(HuntingRules);
  // Stands after Skills, Loot, Bag, ShortcutBars and HuntingRules, which it asks when it decides,
  // so they get each tick before it does.
  FEATURE(AutoHunting);
  FEATURE(Chat);
  FEATURE(Sounds);
  FEATURE(Voices);
  FEATURE(Townspeople);
  FEATURE(MonsterPages);
  FEATURE(HarbourRegister);
  FEATURE(Parties);
  FEATURE(Clans);
  FEATURE(Friends);
  FEATURE(Duels);
  FEATURE(Mail);
  FEATURE(Crests);
  FEATURE(ClanRelations);
  FEATURE(ClanGrowth);
  FEATURE(ClanRecruiting);
  FEATURE(Residences);
  FEATURE(MatchingRooms);
  FEATURE(Channels);
  FEATURE(Henna);
  FEATURE(SkillLearning);
  FEATURE(Abilities);
  FEATURE(ClassTree);
  FEATURE(TryOn);
  FEATURE(Freight);
  FEATURE(Manor);
  FEATURE(CoinShop);
  FEATURE(Missions);
  FEATURE(Collections);
  FEATURE(RandomCraft);
  FEATURE(Subjugation);
  FEATURE(Rankings);
  FEATURE(StoreSearch);
  FEATURE(VoicedCommands);
  FEATURE(Quests);
  FEATURE(Ways);
  FEATURE(Raids);
  FEATURE(Arena);
  FEATURE(Shop);
  FEATURE(Warehouses);
  FEATURE(PlayerTrades);
  FEATURE(Barter);
  FEATURE(ItemShop);
  FEATURE(PrivateStores);
  FEATURE(Workshops);
  FEATURE(Enchanting);
  FEATURE(Melting);
  FEATURE(Boxes);
  FEATURE(SkillEnchanting);
}

}  // namespace orvessa::sandbox
