/*
 * Turns the bytes of combat packets into typed records and rejects those whose values or lengths
 * do not fit together. Each Read takes its fields in wire order, so moving a read changes the
 * meaning of those that follow. Lists are filled only after their declared count has been checked
 * against the bytes that remain. An attack collects its hits through ReadHit, and the AttackHit
 * constructor checks the ranges of each one.
 */
#include "state/combat/combat_events.h"

#include "state/combat/combat_opcodes.h"
#include "state/packet_checks.h"

namespace orvessa {

namespace {

// As many targets and hits as fit into a network frame.
constexpr int MaximumLaunchTargets = 16378, MaximumExtraHits = 4092;
constexpr int HitSize = 16;

// The braces matter: they evaluate their arguments from left to right, so damage, flags and grade
// are read in wire order. Parentheses would leave that order open.
AttackHit ReadHit(std::int32_t objectId, WireReader& reader) { return {objectId, reader.D(), reader.D(), reader.D()}; }

}  // namespace

ServerSkillUse ServerSkillUse::Read(WireReader& reader) {
  DemandSupported(reader.D() == 0, "Unsupported skill casting type");
  ServerSkillUse use;
  for (std::int32_t* field : {&use.casterId, &use.targetId, &use.skillId, &use.level, &use.hitMilliseconds,
                              &use.reuseGroup, &use.reuseMilliseconds}) {
    *field = reader.D();
  }
  use.origin = WorldPosition::Read(reader);
  DemandSupported(reader.H() == 0 && reader.H() == 0, "Unsupported ground skill payload");
  use.targetPosition = WorldPosition::Read(reader);
  DemandSupported(reader.D() == 0 && reader.D() == 0 && reader.D() == -1, "Unsupported skill action marker");
  reader.End();
  Demand(use.casterId > 0 && use.targetId > 0 && use.skillId > 0 && use.level > 0 && use.hitMilliseconds >= 0 &&
             use.reuseMilliseconds >= 0,
         "Invalid server skill use");
  return use;
}

ServerSkillLaunch ServerSkillLaunch::Read(WireReader& reader) {
  DemandSupported(reader.D() == 0, "Unsupported skill launch type");
  ServerSkillLaunch launch{reader.D(), reader.D(), reader.D(), {}};
  const int count = reader.Count(MaximumLaunchTargets);
  // Each target takes four bytes, so 3 targets need exactly 12 remaining. Checking this before the
  // resize keeps a false count from growing the list.
  Demand(launch.casterId > 0 && launch.skillId > 0 && launch.level > 0 && reader.Remaining() == 4 * count,
         "Invalid skill launch length/header");
  launch.targets.resize(count);
  for (std::int32_t& target : launch.targets) target = ReadId(reader, "Invalid skill launch target");
  return launch;
}

AttackHit::AttackHit(std::int32_t objectId, std::int32_t damage, std::int32_t flags, std::int32_t grade)
    : objectId(objectId), damage(damage), flags(flags), grade(grade) {
  Demand(objectId >= 1 && damage >= 0 && Between(flags, 0, 15) && Between(grade, 0, 15), "Invalid modern attack hit");
}

ServerAttack ServerAttack::Read(WireReader& reader) {
  ServerAttack attack;
  attack.attackerId = reader.D();
  const std::int32_t firstTarget = reader.D(), shotSubstitute = reader.D();
  DemandSupported(attack.attackerId >= 1 && shotSubstitute == 0, "Unsupported modern attack header");
  const AttackHit first = ReadHit(firstTarget, reader);
  attack.origin = WorldPosition::Read(reader);
  const int extra = reader.H();
  // After the extra hits only the position of the first target may follow. With 2 extra hits that
  // is 32 bytes plus one position.
  Demand(extra <= MaximumExtraHits && reader.Remaining() == HitSize * extra + WorldPosition::WireSize,
         "Modern attack hit count/length mismatch");
  attack.hits.reserve(1 + extra);
  attack.hits.push_back(first);
  for (int i = 0; i < extra; ++i) attack.hits.push_back(ReadHit(reader.D(), reader));
  attack.firstTargetPosition = WorldPosition::Read(reader);
  return attack;
}

CombatGauge CombatGauge::Read(ByteSpan packet) {
  WireReader reader(packet);
  DemandSupported(reader.C() == CombatOpcode::Gauge, "Unsupported combat gauge opcode");
  const CombatGauge gauge{reader.D(), reader.D(), reader.D(), reader.D()};
  reader.End();
  // A negative total fails as well, since no remaining time lies between 0 and a negative number.
  Demand(gauge.objectId > 0 && Between(gauge.color, Cast, Hidden) &&
             Between(gauge.remainingMilliseconds, 0, gauge.totalMilliseconds),
         "Invalid Main520 combat gauge");
  return gauge;
}

}  // namespace orvessa
