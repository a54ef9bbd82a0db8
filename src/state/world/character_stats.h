#pragma once

#include <cstdint>
#include <optional>

namespace orvessa {

// The stat sheet of an actor. The server sends it in pieces, so every value may still be unknown.
struct CharacterStatsState {
  std::int32_t revision = 0;

  std::optional<std::int32_t> strength, dexterity, constitution, intelligence, wit, mentality;
  std::optional<std::int32_t> strengthBonus, dexterityBonus, constitutionBonus, intelligenceBonus, witBonus,
      mentalityBonus;
  std::optional<std::int64_t> physicalAttack, magicAttack, experience, skillPoints;
  std::optional<double> experienceFraction;  // the progress within the level
  std::optional<double> runSpeed, walkSpeed, moveMultiplier, attackMultiplier;
  std::optional<std::int32_t> physicalAttackSpeed, magicAttackSpeed, physicalDefense, magicDefense, evasion, accuracy,
      physicalCritical, magicCritical;
  std::optional<std::int32_t> currentLoad, maximumLoad;
  std::optional<std::int32_t> reputation, pvpFlag, pkKills, pvpKills, recommendations, recommendationsLeft, fame;
  std::optional<std::int32_t> fireDefense, waterDefense, windDefense, earthDefense, holyDefense, darkDefense,
      attackElement, elementAttack;

  // The points themselves are in the WorldEntity; these flags tell which of them the server has sent.
  bool currentHpKnown = false, maximumHpKnown = false;
  bool currentMpKnown = false, maximumMpKnown = false;
  bool currentCpKnown = false, maximumCpKnown = false;

  void Changed() { ++revision; }
  // Copies the values that `update` knows and keeps the rest.
  void Merge(const CharacterStatsState& update);

  bool operator==(const CharacterStatsState&) const = default;
};

}  // namespace orvessa
