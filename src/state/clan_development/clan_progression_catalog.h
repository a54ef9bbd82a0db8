#pragma once

#include <cstdint>
#include <span>
#include <utility>

namespace orvessa {

// Fixed data about the development of clans, which the server does not send.
struct ClanProgressionCatalog {
  static constexpr std::int32_t MaximumLevel = 15, MasteryResetCost = 10000, MasteryCount = 16;
  static constexpr std::int32_t TimedSkillSeconds = 15 * 24 * 60 * 60;

  using Pair = std::pair<std::int32_t, std::int32_t>;

  struct Mastery {
    std::int32_t id, level, reputation;
    std::int32_t previous, alternate;  // the masteries of which one is required first; 0: none
    std::span<const Pair> skills;      // with their levels
  };
  // A skill that is activated for a limited number of days.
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

  // All three return 0 beyond the highest level. LevelCost is the price of the next level.
  static std::int32_t LevelCost(std::int32_t level);
  static std::int32_t LevelMembers(std::int32_t level);
  static std::int32_t LevelElite(std::int32_t level);
  // Both return null for an unknown id.
  static const Mastery* FindMastery(std::int32_t id);
  static const Mission* FindMission(std::int32_t id);
  static std::span<const Mastery> Masteries();
  static std::span<const TimedSkill> TimedSkills();
  static std::span<const Mission> Missions();
};

}  // namespace orvessa
