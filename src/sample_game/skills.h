#pragma once

#include <span>
#include <string_view>

#include "sample_game/text.h"

namespace orvessa::sample {

// Ids outside 7001 to 7099 are defined by the client.
namespace skill {
enum : int {
  Bolt = 1177,
  Crystallize = 248,
  DwarvenCraft = 172,
  CommonCraft = 1320,
  Fishing = 1312,
  Pumping,
  Reeling,
  FishingMastery,
  GradePenalty = 4267,
  WeightPenalty = 4270,
  Teleport = 60018,
  Soulshot = 2039,
  Spiritshot = 2047,
  BlessedSpiritshot = 2061,
  FirstGradedShot = 2150,  // five grades of each of the three above
  FirstClanSkill = 19531,

  Strike = 7001,
  Whirl,
  Arrow,
  Guard,
  Heal,
  Vigil,
  Stun,
  GroundFire,
  Summon,
  Tailwind,
  Blessing,

  WeaponMastery = 7021,
  Tide,
  TravellerSet,
  GuardSet,
  ScholarSet,
  Bite,
};
}  // namespace skill

// The kind of a skill, which decides the background of its icon.
enum class SkillKind { Strike, Guard, Heal, Motion, Mind, Blessing };
enum class SkillUse { Active, Toggle, Passive };
enum class SkillTarget { Self, Enemy, Friend, AroundSelf, Ground };

struct Skill {
  int id = 0;
  Text name;
  Text description;  // $s1 stands for Power(level), $s2 for `seconds`
  SkillKind kind = SkillKind::Strike;
  std::string_view sign;  // the symbol on its icon
  SkillUse use = SkillUse::Active;
  SkillTarget target = SkillTarget::Self;
  int levels = 1;
  int power = 0;  // at level 1: damage, healing or percent
  int mp = 0;
  int range = 0, radius = 0;  // server units
  int castMilliseconds = 0, reuseMilliseconds = 0;
  int seconds = 0;  // duration of its effect
  bool magic = false;
  bool harmful = false;           // the effect is harmful
  int itemId = 0, itemCount = 0;  // used up by a cast

  // Each level adds a quarter of the power at level 1.
  int Power(int level) const { return power + power * (level - 1) / 4; }
  bool IsEnchantable() const { return use == SkillUse::Active && power > 0 && levels >= 5; }
};

// A way in which skills are enchanted, one step after another.
struct EnchantRoute {
  int number;
  Text name;
  struct Gain {
    Text name;
    int perStep;  // percent
  } gains[2];
};
inline constexpr int EnchantSteps = 5;
std::span<const EnchantRoute> EnchantRoutes();
// Returns the sub-level that stands for a step of a route.
constexpr int EnchantSubLevel(int route, int step) { return route * 1000 + step; }

std::span<const Skill> Skills();
// Returns null for an unknown id.
const Skill* FindSkill(int id);

}  // namespace orvessa::sample
