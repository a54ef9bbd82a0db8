/*
 * Turns the record of a pet or servitor into the packets that describe, show and remove it, and
 * also writes its items and its time. Points and Experience produce the field groups that PetInfo
 * and PetStatus share, so a change to either group alters both packets.
 */
#include "sandbox/packets/pet_packets.h"

#include "sandbox/packets/packet_fields.h"
#include "state/pets/pet_opcodes.h"
#include "state/world/world_entity.h"

namespace orvessa::packets {

namespace {

Bytes Points(const orvessa::PetInfo& p) {
  return WireWriter().D(p.currentFed).D(p.maximumFed).D(p.hp).D(p.maxHp).D(p.mp).D(p.maxMp).Bytes();
}

Bytes Experience(const orvessa::PetInfo& p) {
  return WireWriter().Q(p.experience).Q(p.levelExperience).Q(p.nextLevelExperience).Bytes();
}

}  // namespace

Bytes PetInfo(const orvessa::PetInfo& p) {
  using enum orvessa::PetInfo::Status;
  WireWriter w = Begin(PetOpcode::PetInfo);
  w.C(p.summonType).D(p.objectId).D(NpcIdOffset + p.templateId).B(At(p.position)).D(p.heading);
  // The magic speed comes first here, but the two speeds appear again further down in the opposite
  // order.
  w.D(p.magicAttackSpeed).D(p.physicalAttackSpeed).H(p.runSpeed).H(p.walkSpeed).Zeros(12);
  w.F(p.moveMultiplier).F(p.attackMultiplier).F(0).F(0).D(0).D(0).D(0);
  w.C(0).D(-1).S(p.name).D(-1).S(p.title).C(0).D(0).B(Points(p)).Q(p.sp).H(p.level).B(Experience(p));
  w.D(p.currentLoad).D(p.maximumLoad).D(p.physicalAttack).D(p.physicalDefense).D(p.accuracy).D(p.evasion);
  w.D(p.physicalCritical).D(p.magicAttack).D(p.magicDefense).D(0).D(0);
  w.D(p.magicCritical).D(p.moveSpeed).D(p.physicalAttackSpeed).D(p.magicAttackSpeed);
  w.C(0).C(0).C(p.soulShotsPerHit).C(p.spiritShotsPerHit).D(0).D(0).C(0).C(0).H(0);
  // Multiplying a bool by its flag gives the flag or 0, so a running pet that is not fighting,
  // dead or mountable sends AlwaysSet | Running.
  w.C(AlwaysSet | p.running * Running | p.inCombat * InCombat | p.dead * Dead | p.mountable * Mountable);
  return w.D(0).D(0).D(p.IsPet() ? -1 : 0).Bytes();
}

// summonType and level take 32 bits here, but 8 and 16 bits in PetInfo.
Bytes PetStatus(const orvessa::PetInfo& p) {
  WireWriter w = Begin(PetOpcode::PetStatus);
  return w.D(p.summonType)
      .D(p.objectId)
      .B(At(p.position))
      .S(p.title)
      .B(Points(p))
      .D(p.level)
      .B(Experience(p))
      .D(1)
      .Bytes();
}

Bytes PetShow(const orvessa::PetInfo& pet) { return Words(PetOpcode::PetShow, {pet.summonType, pet.objectId}); }

Bytes PetRemoved(const orvessa::PetInfo& pet) { return Words(PetOpcode::PetRemoved, {pet.summonType, pet.objectId}); }

Bytes PetItemList(const std::vector<InventoryItem>& items) {
  return Begin(PetOpcode::PetItemList).H(items.size()).B(ItemRecords(items)).Bytes();
}

// Unlike PetItemList, this writes no count itself; all that follows the opcode comes from
// ItemChanges.
Bytes PetInventoryUpdate(const std::vector<ChangedItem>& changes) {
  return Begin(PetOpcode::PetInventoryUpdate).B(ItemChanges(changes)).Bytes();
}

Bytes SummonTime(std::int32_t maximum, std::int32_t remaining) {
  return Words(PetOpcode::SummonTime, {maximum, remaining});
}

}  // namespace orvessa::packets
