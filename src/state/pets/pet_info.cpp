/*
 * Decodes the two server packets that describe a companion, the full info and the shorter status,
 * into a PetInfo. The helpers share one reader and consume it in turn, so the order of the calls
 * is the packet layout, and a missing or moved read shifts the fields after it. ReadInfo and
 * ReadStatus both start with ReadName and end with Validate, so the caller gets a checked value or
 * an exception. A status is partial, and TakeStatus merges it into a companion that is already
 * known.
 */
#include "state/pets/pet_info.h"

#include <algorithm>

#include "state/packet_checks.h"
#include "state/world/world_entity.h"

namespace orvessa {

namespace {

constexpr int TextLength = 128;

// The comma fold runs from left to right, so the arguments must stand in wire order. A 64-bit
// field such as hp takes the 32-bit value widened.
template <class... Field>
void Read32(WireReader& reader, Field&... fields) {
  ((fields = reader.D()), ...);
}

void ReadZeros(WireReader& reader, int bytes) {
  for (const Byte value : reader.View(bytes)) DemandSupported(value == 0, "Pet unsupported component");
}

void ReadPoints(WireReader& reader, PetInfo& info) {
  Read32(reader, info.currentFed, info.maximumFed, info.hp, info.maxHp, info.mp, info.maxMp);
}

void ReadExperience(WireReader& reader, PetInfo& info) {
  info.experience = reader.Q();
  info.levelExperience = reader.Q();
  info.nextLevelExperience = reader.Q();
}

// Radius and height are checked like the two multipliers but not kept.
void ReadMotion(WireReader& reader, PetInfo& info) {
  info.position = WorldPosition::Read(reader);
  info.heading = reader.D();
  reader.Skip(8);  // the attack speeds, which come again with the statistics
  info.runSpeed = reader.H();
  info.walkSpeed = reader.H();
  reader.Skip(12);
  info.moveMultiplier = reader.F();
  info.attackMultiplier = reader.F();
  const double radius = reader.F(), height = reader.F();
  Demand(IsMagnitude(info.moveMultiplier) && IsMagnitude(info.attackMultiplier) && IsMagnitude(radius) &&
             IsMagnitude(height),
         "Pet speed/collision multiplier");
}

void ReadTexts(WireReader& reader, PetInfo& info) {
  // Both reads happen in order: the byte first, then the 32-bit value, which is reached only if
  // the byte passed.
  Demand(reader.C() <= 2 && reader.D() == -1, "Pet name metadata");
  info.name = reader.S(TextLength);
  Demand(reader.D() == -1, "Pet title metadata");
  info.title = reader.S(TextLength);
}

void ReadStatistics(WireReader& reader, PetInfo& info) {
  ReadPoints(reader, info);
  info.sp = reader.Q();
  info.level = reader.H();
  ReadExperience(reader, info);
  Read32(reader, info.currentLoad, info.maximumLoad, info.physicalAttack, info.physicalDefense, info.accuracy,
         info.evasion, info.physicalCritical, info.magicAttack, info.magicDefense);
  // These eight bytes split the run of 32-bit statistics, which is why it takes two Read32 calls.
  ReadZeros(reader, 8);
  Read32(reader, info.magicCritical, info.moveSpeed, info.physicalAttackSpeed, info.magicAttackSpeed);
}

void ReadStatusMask(WireReader& reader, PetInfo& info) {
  using enum PetInfo::Status;
  const int mask = reader.C();
  // One comparison tests both rules. 0x06 masked with 0xC2 gives 0x02 and passes as a running
  // companion; 0x04 gives 0 and 0x42 gives 0x42, and both are refused.
  Demand((mask & (AlwaysSet | NeverSet)) == AlwaysSet, "Pet status mask");
  info.running = mask & Running;
  info.inCombat = mask & InCombat;
  info.dead = mask & Dead;
  info.mountable = mask & Mountable;
}

}  // namespace

// The caller reads the kind, because its width differs: one byte in the info packet, 32 bits in
// the status packet.
PetInfo PetInfo::ReadName(std::int32_t summonType, WireReader& reader, const char* idRule) {
  Demand(summonType == SummonKind || summonType == PetKind, "Pet summon type");
  return {.summonType = summonType, .objectId = ReadId(reader, idRule)};
}

PetInfo PetInfo::ReadInfo(WireReader& reader) {
  PetInfo info = ReadName(reader.C(), reader, "Pet object id");
  const std::int32_t npcId = reader.D();
  // Checked before the subtraction, so templateId is derived only from an accepted wire id.
  Demand(IsWireNpcId(npcId), "Pet template id");
  info.templateId = npcId - NpcIdOffset;
  ReadMotion(reader, info);
  reader.Skip(8);
  ReadZeros(reader, 4);
  ReadTexts(reader, info);
  reader.Skip(1);
  ReadZeros(reader, 4);
  ReadStatistics(reader, info);
  ReadZeros(reader, 1);
  reader.Skip(1);
  info.soulShotsPerHit = reader.C();
  info.spiritShotsPerHit = reader.C();
  ReadZeros(reader, 12);
  ReadStatusMask(reader, info);
  ReadZeros(reader, 8);
  // The expected value depends on the kind that ReadName stored at the start: -1 for a pet, 0 for
  // a summon.
  DemandSupported(reader.D() == (info.IsPet() ? -1 : 0), "Pet evolution metadata unsupported");
  reader.End();
  info.Validate();
  return info;
}

// Fields that this packet lacks keep their defaults, for example dead stays false. The result
// therefore must not replace a known companion as a whole. The level is 32 bits wide here but 16
// in the info packet.
PetInfo PetInfo::ReadStatus(WireReader& reader) {
  PetInfo status = ReadName(reader.D(), reader, "Pet object id");
  status.position = WorldPosition::Read(reader);
  status.title = reader.S(TextLength);
  ReadPoints(reader, status);
  status.level = reader.D();
  ReadExperience(reader, status);
  Demand(reader.D() == 1, "Pet status trailer");
  reader.End();
  status.Validate();
  return status;
}

// The list has to match what ReadStatus fills. A field missing here would lose its new value, and
// one that ReadStatus leaves alone would be overwritten with its default.
void PetInfo::TakeStatus(const PetInfo& status) {
  using P = PetInfo;
  const auto take = [&](auto... fields) { ((this->*fields = status.*fields), ...); };
  take(&P::position, &P::title, &P::currentFed, &P::maximumFed, &P::hp, &P::maxHp, &P::mp, &P::maxMp, &P::level,
       &P::experience, &P::levelExperience, &P::nextLevelExperience);
}

void PetInfo::Validate() const {
  // All values are widened to 64 bits and only the smallest is compared, so a single negative one
  // fails the whole check while zeros pass. currentFed stays out of the list because it may be
  // negative for a summon.
  const auto least = std::min<std::int64_t>({sp,
                                             experience,
                                             levelExperience,
                                             nextLevelExperience,
                                             hp,
                                             maxHp,
                                             mp,
                                             maxMp,
                                             maximumFed,
                                             currentLoad,
                                             maximumLoad,
                                             physicalAttack,
                                             physicalDefense,
                                             magicAttack,
                                             magicDefense,
                                             accuracy,
                                             evasion,
                                             physicalCritical,
                                             magicCritical,
                                             moveSpeed,
                                             physicalAttackSpeed,
                                             magicAttackSpeed});
  // A summon's time may have run out before the server takes it away.
  Demand(level > 0 && least >= 0 && (currentFed >= 0 || !IsPet()), "Pet negative statistic");
}

}  // namespace orvessa
