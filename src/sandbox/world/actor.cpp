/*
 * Builds a player's actor from a character slot, works out fighting figures from level and
 * equipment, and chooses the packets that describe an actor. PlayerFrom copies the looks and
 * points, lets Fit set the level and basic stats, and then fills the bag. FitFigures computes its
 * figures afresh from the level each time, so it can run again after any change of level or
 * equipment; GrowWithLevel ends with it for that reason.
 */
#include "sandbox/world/actor.h"
#include "sample_game/items.h"

#include <cmath>

#include "runtime/numbers.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/character_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/npc_packets.h"
#include "sandbox/sandbox_options.h"
#include "sandbox/world/loot.h"

namespace orvessa::sandbox {
namespace {

constexpr std::int32_t TowardsTheHarbour = 16384;
// Item ids of players, below the ids that the world assigns. A character's own id may be large.
constexpr std::int32_t FirstItemId = 10'000'000, ItemIdsPerPlayer = 100, PlayersWithItems = 100'000;
constexpr std::int64_t MoneyPerLevel = 1250, SkillPointsPerLevel = 60;
constexpr int NoElement = 254;

struct Belonging {
  std::int32_t itemId;
  std::int64_t count;
};
constexpr Belonging TravellersThings[] = {{9001, 1}, {9002, 20}, {9003, 5}};

void Fit(WorldEntity& body, int level) {
  CharacterStatsState& stats = body.characterStats;
  body.level = level;
  body.physicalAttackSpeed = body.magicAttackSpeed = 300;
  body.collisionRadius = 9;
  body.collisionHeight = 23;
  stats.strength = stats.dexterity = stats.constitution = stats.intelligence = stats.wit = stats.mentality = 30;
}

// Replaces the item's id with one from the player's own block of 100. For player id 100,023 and
// two items already in the bag, this gives 10,000,000 + 23 * 100 + 2 = 10,002,302. The ids come
// from the size of the list, so they stay distinct only while items are added and none removed,
// and up to 100 items.
void AddItem(Actor& player, InventoryItem item) {
  item.objectId =
      FirstItemId + player.Id() % PlayersWithItems * ItemIdsPerPlayer + static_cast<int>(player.items.size());
  player.items.push_back(item);
}

}  // namespace

Actor PlayerFrom(const CharacterSlot& character) {
  Actor player{.body = WorldEntity(character.objectId), .home = SandboxSquare};
  WorldEntity& body = player.body;
  body.name = character.name;
  body.race = character.race;
  body.sex = character.sex;
  body.classId = character.classId;
  body.hairStyle = character.hairStyle;
  body.hairColor = character.hairColor;
  body.face = character.face;
  body.equipment = character.equipment;
  body.position = character.position;
  body.heading = TowardsTheHarbour;
  body.hp = character.hp;
  body.mp = character.mp;
  body.maxHp = character.maxHp;
  body.maxMp = character.maxMp;
  // Half the maximum HP, rounded down: 301 gives 150.
  body.cp = body.maxCp = std::floor(character.maxHp / 2);
  // Has to precede FitFigures, which reads the level set here.
  Fit(body, character.level);
  body.characterStats.skillPoints = SkillPointsPerLevel * character.level;
  // Needs a value before the loop, which adds through `*`. The sum covers the levels already
  // completed: 1, 2 and 3 for a character of level 4, and nothing for level 1.
  body.characterStats.experience = 0;
  for (int level = 1; level < character.level; ++level) *body.characterStats.experience += ExperienceOfLevel(level);
  FitFigures(player);

  for (int slot = 0; body.equipment && slot < EquipmentAppearance::SlotCount; ++slot) {
    const std::int32_t itemId = body.equipment->Display(slot);
    if (itemId <= 0) continue;
    InventoryItem worn = Bag::Record(0, itemId, 1);
    worn.equipped = true;
    // An item without a body part gets the bit of its slot, so slot 3 gives 8. The `1ull` keeps
    // the shift in 64 bits.
    if (worn.bodyPart == 0) worn.bodyPart = 1ull << slot;
    AddItem(player, worn);
  }
  for (const Belonging& thing : TravellersThings) AddItem(player, Bag::Record(0, thing.itemId, thing.count));
  // A character of level 10 starts with 12,500.
  AddItem(player, Bag::Record(0, Bag::Money, MoneyPerLevel * character.level));
  return player;
}

void FitFigures(Actor& actor) {
  CharacterStatsState& stats = actor.body.characterStats;
  // Assigned and not added, so repeated calls do not pile up. Level 10 gives attack 40, defence
  // 110, accuracy 70 and evasion 50 before equipment.
  stats.physicalAttack = stats.magicAttack = 20 + 2 * actor.body.level;
  stats.physicalDefense = stats.magicDefense = 50 + 6 * actor.body.level;
  stats.accuracy = 60 + actor.body.level;
  stats.evasion = 40 + actor.body.level;
  stats.physicalCritical = stats.magicCritical = 4;
  stats.attackElement = NoElement;
  for (const InventoryItem& item : actor.items) {
    // Items that are not worn, or that the sample data does not know, add nothing. A worn item
    // with attack 15 raises the 40 of level 10 to 55.
    const sample::Item* worn = item.equipped ? sample::FindItem(item.itemId) : nullptr;
    if (!worn) continue;
    *stats.physicalAttack += worn->attack;
    *stats.magicAttack += worn->magicAttack;
    *stats.physicalCritical += worn->critical;
    *stats.physicalDefense += worn->defence;
    *stats.magicDefense += worn->magicDefence;
  }
}

void GrowWithLevel(Actor& player) {
  WorldEntity& body = player.body;
  // Reads the level from the body, so the caller has to raise that first. Current HP and MP stay
  // as they are, while CP is filled up.
  const CharacterSlot grown = SandboxCharacter(body.name, body.level);
  body.maxHp = grown.maxHp;
  body.maxMp = grown.maxMp;
  body.cp = body.maxCp = std::floor(grown.maxHp / 2);
  FitFigures(player);
}

void Actor::Tell(std::int32_t messageId, std::vector<SystemMessageArgument> arguments) const {
  if (tell) tell(packets::SystemMessage({messageId, std::move(arguments)}));
}

Bytes HealthPacket(const WorldEntity& body) {
  // Cuts off fractions, so 99.7 HP is sent as 99.
  const auto whole = TruncateTo<std::int64_t>;
  return packets::StatusUpdate(body.objectId, {{StatusAttribute::Hp, whole(body.hp)},
                                               {StatusAttribute::MaxHp, whole(body.maxHp)},
                                               {StatusAttribute::Mp, whole(body.mp)},
                                               {StatusAttribute::MaxMp, whole(body.maxMp)}});
}

Bytes InfoPacket(const Actor& actor) {
  // Tested first, so that a summon gets its own packet whatever `isNpc` says.
  if (actor.body.IsSummon()) return packets::SummonInfo(actor.body);
  return actor.body.isNpc ? packets::NpcInfo(actor.body) : packets::CharInfo(actor.body);
}

}  // namespace orvessa::sandbox
