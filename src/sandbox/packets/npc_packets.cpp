/*
 * Builds the packets that show NPCs, summons, pets, server objects and doors. NPCs and summons
 * share Creature, which writes a mask of the parts present and then the parts themselves, so
 * CreatureMask and Creature have to agree on their conditions. The other builders have fixed
 * layouts; the door packets are plain lists of 32-bit fields handed to Words.
 */
#include "sandbox/packets/npc_packets.h"

#include "runtime/numbers.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/spoken.h"
#include "state/world/npc_packets.h"
#include "state/world/world_opcodes.h"

namespace orvessa::packets {

namespace {

using Part = NpcComponent;

// Chooses the parts that Creature will announce. The order of this list does not matter, since
// Mask only sets bits. A part added or dropped here needs the same change in Creature, or the
// reader misplaces the fields behind it.
Bytes CreatureMask(const WorldEntity& e, bool summon) {
  std::vector<int> parts{Part::Heading, Part::AttackSpeeds, Part::Multipliers, Part::Medium, Part::Flying,
                         Part::Hp,      Part::Mp,           Part::MaxHp,       Part::MaxMp,  Part::Clan};
  if (summon) parts.insert(parts.end(), {Part::SummonTeam, Part::SummonEntrance});
  if (!summon) parts.push_back(Part::Enchant);
  if (e.npcEquipment) parts.push_back(Part::Equipment);
  if (!e.name.empty()) parts.push_back(Part::Name);
  if (!e.title.empty()) parts.push_back(Part::Title);
  return Mask(parts, Part::Count / 8);
}

Bytes Creature(int opcode, const WorldEntity& e) {
  // The opcodes for pets and for other summons both select the summon layout.
  const bool summon = opcode != WorldOpcode::NpcInfo;
  WireWriter w = Begin(opcode);
  w.D(e.objectId).C(0).H(Part::Count).B(CreatureMask(e, summon)).C(0).C(e.attackable).D(0).D(0);
  if (!e.title.empty()) w.S(Spoken(e.title));
  w.H(0).D(NpcIdOffset + e.templateId).B(At(e.position)).D(e.heading);
  w.D(e.physicalAttackSpeed).D(e.magicAttackSpeed).F32(e.moveMultiplier).F32(e.attackMultiplier);
  if (const auto& gear = e.npcEquipment) w.D(gear->rightHandItemId).D(gear->chestItemId).D(gear->leftHandItemId);
  w.C(!e.dead).C(e.running).C(e.movementMedium);
  // A summon gets one zero byte where an NPC has its 32-bit weaponEnchant.
  summon ? w.C(0) : w.D(e.weaponEnchant);
  // Here hp and maxHp take 64 bits and mp and maxMp 32, while ServerObjectInfo sends hp in 32
  // bits.
  w.D(0).D(0).Q(TruncateTo<std::int64_t>(e.hp)).D(Whole(e.mp)).Q(TruncateTo<std::int64_t>(e.maxHp)).D(Whole(e.maxMp));
  if (summon) w.C(0);
  if (!e.name.empty()) w.S(Spoken(e.name));
  if (summon) w.C(0);
  return w.D(e.npcPledgeId).D(0).D(e.npcLargeCrestId).D(0).D(0).C(0).C(!e.npcNameHidden).Bytes();
}

}  // namespace

Bytes NpcInfo(const WorldEntity& npc) { return Creature(WorldOpcode::NpcInfo, npc); }

Bytes SummonInfo(const WorldEntity& summon) {
  return Creature(summon.summonType == orvessa::PetInfo::PetKind ? WorldOpcode::OtherPetInfo : WorldOpcode::SummonInfo,
                  summon);
}

Bytes ServerObjectInfo(const WorldEntity& e) {
  WireWriter w = Begin(WorldOpcode::ServerObjectInfo);
  w.D(e.objectId).D(NpcIdOffset + e.templateId).S(Spoken(e.name)).D(e.attackable).B(At(e.position)).D(e.heading);
  w.F(e.moveMultiplier).F(e.attackMultiplier).F(e.collisionRadius).F(e.collisionHeight);
  return w.D(Whole(e.hp)).D(Whole(e.maxHp)).D(e.serverObjectType).D(e.serverObjectEffect).Bytes();
}

Bytes StaticObject(const DoorPacket& d) {
  return Words(WorldOpcode::StaticObject, {d.permanentId, d.objectId, d.type, d.targetable, d.meshIndex, d.closed,
                                           d.enemy, d.hp, d.maxHp, d.showHp, d.damageGrade});
}

// objectId comes first here but second in StaticObject; the list order is the wire order.
Bytes DoorStatus(const DoorPacket& d) {
  return Words(WorldOpcode::DoorStatus, {d.objectId, d.closed, d.damageGrade, 0, d.permanentId, d.hp, d.maxHp});
}

Bytes DoorBinding(std::int32_t objectId, std::int32_t permanentId) {
  return Words(WorldOpcode::DoorBinding, {objectId, permanentId});
}

}  // namespace orvessa::packets
