#pragma once

#include <span>
#include <string>
#include <string_view>

#include "sample_game/places.h"

// The characters of the sample game. Sizes are server units, speeds units per second.
namespace orvessa::sample {

// The values are those of the packets.
enum class Race { Human, Elf, DarkElf, Orc, Dwarf };
enum class Sex { Male, Female };

// The model of a player's body.
struct Body {
  std::string Job() const { return "character-" + std::string(profile); }

  std::string_view profile;  // e.g. "mfighter", used in the ids of its jobs
  std::string_view name;     // e.g. "MFighter", used at the end of its clips' names
  Race race;
  Sex sex;
  bool mystic;  // humans and orcs have a second body for those who cast
  int classId;  // the first class of somebody with this body
  float height, radius;
};

// Returns the bodies in the order of the skill animation catalog.
std::span<const Body> Bodies();
// Returns the body. Races with only one body for each sex use it for fighters and mystics alike.
const Body& BodyOf(Race race, Sex sex, bool mystic = false);

// The speeds at which a player's clips play at their normal rate.
constexpr int PlayerRunSpeed = 120, PlayerWalkSpeed = 38;

namespace npcs {
constexpr int Wolf = 60001, Crab = 60002, Boar = 60003, Gull = 60004;
constexpr int WhiteWolf = 60005, Cub = 60006, TameGull = 60007, SnowWolf = 60008, Guard = 60011;
// The client knows these ids as mounts.
constexpr int SaddledBoar = 12526, SaddledBoar2 = 12527, SaddledBoar3 = 12528, GreatGull = 12621;
}  // namespace npcs

enum class NpcKind { Beast, RaidBoss, Pet, Agathion, Mount, FlyingMount, Guard, Townsman };

// Services of a townsman, as bits.
enum Trade : unsigned {
  Shop = 1 << 0,
  TryOn = 1 << 1,
  Warehouse = 1 << 2,
  Freight = 1 << 3,
  Multisell = 1 << 4,
  Augmentation = 1 << 5,
  Recipes = 1 << 6,
  Henna = 1 << 7,
  SkillLearning = 1 << 8,
  SkillEnchant = 1 << 9,
  ClassTree = 1 << 10,
  Teleports = 1 << 11,
  ClanAffairs = 1 << 12,
  Alliance = 1 << 13,
  Residences = 1 << 14,
  Manor = 1 << 15,
  Quests = 1 << 16,
  Ferry = 1 << 17,
  Olympiad = 1 << 18,
  Observation = 1 << 19,
  Pets = 1 << 20,
  Mounts = 1 << 21,
};

struct NpcTemplate {
  // Templates that look alike share the model of one of them.
  std::string Job() const { return "npc-" + std::to_string(modelOf ? modelOf : id); }
  bool Offers(Trade trade) const { return (trades & trade) != 0; }

  int id;
  NpcKind kind;
  Text name, title{};
  int level, maxHp;
  float height, radius;  // size of the model: from the ground to the top, and from the middle to the side
  int runSpeed, walkSpeed;
  int modelOf = 0;
  float drawScale = 1;

  // Of a beast: "Wolf", "Boar", "Gull" or "Crab", as in the names of its sounds.
  std::string_view cry{};

  // Of people.
  const Body* body = nullptr;
  Spot place{};  // of a townsman
  unsigned trades = 0;
  Text greeting{}, news{};
};

// Sorted by id.
std::span<const NpcTemplate> NpcTemplates();
// Returns null for an unknown id.
const NpcTemplate* FindNpc(int id);

enum class Outfit { Traveller, Guard, Scholar };

// A character that the sandbox plays as if it were a player.
struct OtherPlayer {
  Text name;
  Race race;
  Sex sex;
  bool mystic = false;
  int level;
  int hairStyle, hairColor, face;
  Outfit outfit;
  int cloak;                      // number of one of the three cloaks
  std::string_view weaponFamily;  // as the weapon bindings name them
};

std::span<const OtherPlayer> OtherPlayers();

// Names of the other people in the world. The same number always has the same name, in both languages.
struct BothNames {
  std::string ru, en;
};
BothNames NamesInCrowd(int number);

}  // namespace orvessa::sample
