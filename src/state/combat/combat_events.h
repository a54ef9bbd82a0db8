#pragma once

#include <cstdint>
#include <vector>

#include "state/world/world_position.h"

namespace orvessa {

// The Read functions of all these records expect the reader right after the opcode.

struct ServerSkillUse {
  std::int32_t casterId = 0, targetId = 0, skillId = 0, level = 0;
  std::int32_t hitMilliseconds = 0;  // the cast time
  std::int32_t reuseGroup = 0, reuseMilliseconds = 0;
  WorldPosition origin, targetPosition;

  static ServerSkillUse Read(WireReader& reader);
  bool operator==(const ServerSkillUse&) const = default;
};

struct ServerSkillLaunch {
  std::int32_t casterId = 0, skillId = 0, level = 0;
  std::vector<std::int32_t> targets;

  static ServerSkillLaunch Read(WireReader& reader);
  bool operator==(const ServerSkillLaunch&) const = default;
};

struct AttackHit {
  static constexpr std::int32_t MissFlag = 1, CriticalFlag = 4, SoulshotFlag = 8;

  // Throws DataError for values that no hit can have.
  AttackHit(std::int32_t objectId, std::int32_t damage, std::int32_t flags = 0, std::int32_t grade = 0);

  bool Miss() const { return flags & MissFlag; }
  bool Critical() const { return flags & CriticalFlag; }
  bool Soulshot() const { return flags & SoulshotFlag; }
  bool operator==(const AttackHit&) const = default;

  std::int32_t objectId, damage, flags;
  std::int32_t grade;  // grade of the soulshot
};

struct ServerAttack {
  std::int32_t attackerId = 0;
  WorldPosition origin, firstTargetPosition;
  std::vector<AttackHit> hits;  // at least one

  static ServerAttack Read(WireReader& reader);
  bool operator==(const ServerAttack&) const = default;
};

struct CombatGauge {
  enum Color : std::int32_t { None = -1, Cast, Bow, Breath, Hidden };

  std::int32_t objectId = 0, color = Cast, remainingMilliseconds = 0, totalMilliseconds = 0;

  static CombatGauge Read(ByteSpan packet);
};

}  // namespace orvessa
