#pragma once

#include <cstdint>
#include <span>
#include <utility>

namespace orvessa {

// What the server does not send about the growth of a clan.
struct ClanProgressionCatalog {
  static constexpr std::int32_t MaximumLevel = 15, MasteryResetCost = 10000, MasteryCount = 16;
  static constexpr std::int32_t TimedSkillSeconds = 15 * 24 * 60 * 60;

  using Pair = std::pair<std::int32_t, std::int32_t>;

  struct Mastery {
    std::int32_t id, level, reputation;
    std::int32_t previous, alternate;  // one of them comes first; 0: none
    std::span<const Pair> skills;      // with their levels
  };
  // A skill that is switched on for some days.
  struct TimedSkill {
    std::int32_t id, mastery, reputation;
  };
  enum class MissionEvent {
    Monster,
    Raid,
    Fish,
    Augment,
    OlympiadFight,
    OlympiadWin,
    ItemUse,
    SiegeAttack,
    SiegeDefence,
    Hero,
  };
  struct Mission {
    std::int32_t id;
    MissionEvent event;
    std::int32_t level, clanLevel, mastery, required, reputation, fame;
    std::span<const std::int32_t> targets;  // bosses or items
    std::span<const Pair> rewards;          // items with their counts
  };

  // 0 beyond the levels. The cost is that of the next level.
  static std::int32_t LevelCost(std::int32_t level);
  static std::int32_t LevelMembers(std::int32_t level);
  static std::int32_t LevelElite(std::int32_t level);
  // Null for an id that there is not.
  static const Mastery* FindMastery(std::int32_t id);
  static const Mission* FindMission(std::int32_t id);
  static std::span<const Mastery> Masteries();
  static std::span<const TimedSkill> TimedSkills();
  static std::span<const Mission> Missions();
};

}  // namespace orvessa
