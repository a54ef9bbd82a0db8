#pragma once

#include <cstdint>
#include <memory>

namespace orvessa {

struct WorldEntity;

enum class CombatCueKind : std::int32_t { AttackImpact, SkillRelease, ShotCharge };
enum class ShotVisualKind : std::int32_t { None, Soulshot, Spiritshot, BlessedSpiritshot };

// An effect to show in a fight, and its time.
struct CombatCue {
  CombatCueKind kind = CombatCueKind::AttackImpact;
  std::int32_t sourceId = 0, targetId = 0;
  std::int32_t skillId = 0, skillLevel = 0;
  bool miss = false, critical = false;
  ShotVisualKind shot = ShotVisualKind::None;
  std::int32_t shotGrade = 0;
  double started = 0;  // when it is due, which may lie ahead

  // The actors as they were when the cue was made. It is stale once either is another one or has a new lifetime.
  std::int64_t sourceLifetimeRevision = 0, targetLifetimeRevision = 0;
  std::weak_ptr<WorldEntity> sourceEntity{}, targetEntity{};

  CombatCue Delayed(double seconds) const {
    CombatCue later = *this;
    if (seconds > 0) later.started += seconds;
    return later;
  }
};

struct ShotVisuals {
  // Returns the look of a shot's skill, or None for any other skill.
  static constexpr ShotVisualKind FromSkill(std::int32_t skill) {
    if (skill == 2033 || skill == 2039 || (skill >= 2150 && skill <= 2154)) return ShotVisualKind::Soulshot;
    if (skill == 2008 || skill == 2047 || (skill >= 2155 && skill <= 2159)) return ShotVisualKind::Spiritshot;
    if (skill == 2009 || skill == 2061 || (skill >= 2160 && skill <= 2164)) return ShotVisualKind::BlessedSpiritshot;
    return ShotVisualKind::None;
  }
};

}  // namespace orvessa
