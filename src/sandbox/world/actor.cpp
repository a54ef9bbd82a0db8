#include "sandbox/world/actor.h"

#include <cmath>

#include "runtime/numbers.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/character_packets.h"
#include "sandbox/packets/npc_packets.h"
#include "sandbox/sandbox_options.h"

namespace orvessa::sandbox {
namespace {

using Role = Actor::Role;

constexpr std::int32_t FirstInhabitantId = 500'001;
constexpr std::int32_t FirstItemId = 10'000'000, ItemIdsPerPlayer = 100;
constexpr std::int64_t MoneyPerLevel = 1250;

struct Belonging {
  std::int32_t itemId;
  std::int64_t count;
};
constexpr Belonging TravellersThings[] = {{9001, 1}, {9002, 20}, {9003, 5}};

struct Resident {
  Role role;
  const char* name;
  int level;
  int templateId;  // 0: it looks like a player
};
constexpr Resident Residents[] = {
    {Role::Beast, "Серый волк", 4, 60001},    {Role::Townsman, "Лиора", 34, 0},
    {Role::Guard, "Страж гавани", 12, 60011}, {Role::Beast, "Береговой краб", 2, 60002},
    {Role::Townsman, "Хальд", 51, 0},         {Role::Beast, "Дикий кабан", 6, 60003},
    {Role::Beast, "Серый волк", 5, 60001},    {Role::Townsman, "Нисса", 18, 0},
    {Role::Guard, "Страж маяка", 14, 60011},  {Role::Beast, "Береговой краб", 3, 60002},
    {Role::Townsman, "Орвик", 27, 0},         {Role::Beast, "Лесной паук", 8, 60004},
};

void Fit(WorldEntity& body, int level) {
  CharacterStatsState& stats = body.characterStats;
  body.level = level;
  body.physicalAttackSpeed = body.magicAttackSpeed = 300;
  body.collisionRadius = 9;
  body.collisionHeight = 23;
  stats.strength = stats.dexterity = stats.constitution = stats.intelligence = stats.wit = stats.mentality = 30;
  stats.physicalAttack = stats.magicAttack = 20 + 2 * level;
  stats.physicalDefense = stats.magicDefense = 50 + 6 * level;
}

// A newcomer beats any one of the beasts.
void Tame(WorldEntity& beast) {
  beast.attackable = true;
  beast.hp = beast.maxHp = std::floor(beast.maxHp / 2);
  beast.characterStats.physicalAttack = 1 + beast.level / 2;
}

void AddItem(Actor& player, InventoryItem item) {
  item.objectId = FirstItemId + player.Id() * ItemIdsPerPlayer + static_cast<int>(player.items.size());
  player.items.push_back(item);
}

// A spiral with the golden angle fills a disc evenly, however many there are.
WorldPosition HomeOf(int number) {
  constexpr double GoldenAngle = 2.399963, Spacing = 160;
  const double radius = Spacing * std::sqrt(number + 1.0), angle = GoldenAngle * number;
  return {SandboxSquare.x + RoundTo<int>(radius * std::cos(angle)),
          SandboxSquare.y + RoundTo<int>(radius * std::sin(angle)), SandboxSquare.z};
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
  body.hp = character.hp;
  body.mp = character.mp;
  body.maxHp = character.maxHp;
  body.maxMp = character.maxMp;
  body.cp = body.maxCp = std::floor(character.maxHp / 2);
  Fit(body, character.level);

  for (int slot = 0; body.equipment && slot < EquipmentAppearance::SlotCount; ++slot) {
    const std::int32_t itemId = body.equipment->Display(slot);
    if (itemId <= 0) continue;
    InventoryItem worn = Bag::Record(0, itemId, 1);
    worn.equipped = true;
    if (worn.bodyPart == 0) worn.bodyPart = 1ull << slot;
    AddItem(player, worn);
  }
  for (const Belonging& thing : TravellersThings) AddItem(player, {.itemId = thing.itemId, .count = thing.count});
  AddItem(player, {.itemId = Bag::Money, .count = MoneyPerLevel * character.level});
  return player;
}

Actor Inhabitant(int number) {
  constexpr int Races = 5;
  const Resident& resident = Residents[number % std::size(Residents)];
  CharacterSlot character = SandboxCharacter(resident.name, resident.level, number % Races, number % 2);
  character.objectId = FirstInhabitantId + number;
  character.position = HomeOf(number);
  Actor actor = PlayerFrom(character);
  actor.role = resident.role;
  actor.home = character.position;
  actor.items.clear();
  actor.body.templateId = resident.templateId;
  actor.body.isNpc = resident.templateId != 0;
  if (resident.role == Role::Beast) Tame(actor.body);
  return actor;
}

Bytes InfoPacket(const Actor& actor) {
  return actor.body.isNpc ? packets::NpcInfo(actor.body) : packets::CharInfo(actor.body);
}

}  // namespace orvessa::sandbox
