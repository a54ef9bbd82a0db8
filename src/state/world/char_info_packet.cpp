/*
 * Decodes the packet that shows another player into a scratch entity, and then carries the result
 * over to the real actor. Read runs the section readers in wire order; each starts where the one
 * before stopped, so a field added or dropped in one shifts everything after it. The sizes that
 * the packet states are compared last, when the lengths of its texts and lists are known. A
 * malformed packet throws inside Read, so it never reaches Apply and no actor is left half
 * updated.
 */
#include "state/world/char_info_packet.h"

#include "runtime/text.h"
#include "state/packet_checks.h"
#include "state/world/copy_fields.h"
#include "state/world/own_character_packets.h"

namespace orvessa {

namespace {

using E = WorldEntity;

void Zero(std::int32_t value, const char* field) {
  if (value != 0) throw DataError(Concat("CharInfo reserved ", field));
}

bool Flag(WireReader& reader, const char* field) {
  const int value = reader.C();
  if (value > 1) throw DataError(Concat("CharInfo flag ", field));
  return value == 1;
}

// Each id takes two bytes, so a count of 5 with only 8 bytes left (room for 4) is refused before
// the list is read.
IdList Ids(WireReader& reader, int maximum, const char* field) {
  const int count = reader.Count(maximum);
  if (count > reader.Remaining() / 2) throw DataError(Concat("CharInfo ", field, " count/length"));
  return ReadIdList(reader, count);
}

}  // namespace

CharInfoPacket CharInfoPacket::Read(WireReader& reader) {
  CharInfoPacket packet;
  WorldEntity& values = packet.values;
  // The size comes first on the wire but depends on the title and both id lists, so it is kept for
  // ReadTail to check.
  const int sectionSize = reader.H();
  values.objectId = reader.D();
  values.race = reader.H();
  values.sex = reader.C();
  packet.projectedBaseClass = reader.D();
  Demand(values.objectId >= 1 && UserInfoPacket::SupportedRace(values.race) && values.sex <= 1 &&
             packet.projectedBaseClass >= 0,
         "CharInfo identity");
  packet.ReadEquipment(reader);
  values.pvpFlag = reader.C();
  Demand(values.pvpFlag <= E::LastPvpFlag, "CharInfo PvP flag");
  values.reputation = reader.D();
  packet.ReadSpeeds(reader);
  packet.ReadLookAndClan(reader);
  packet.ReadPosture(reader);
  packet.ReadDistinctions(reader);
  packet.ReadStatus(reader);
  packet.ReadTail(reader, sectionSize);
  return packet;
}

void CharInfoPacket::ReadEquipment(WireReader& reader) {
  using Doll = EquipmentAppearance;
  Demand(reader.H() == Doll::DisplaySectionSize, "CharInfo equipment section");
  const Doll::Ids display = Doll::ReadSlots(reader, Doll::CharacterDisplaySlots);
  for (int i = 0; i < Doll::AugmentationCount; ++i) {
    Demand(reader.H() == Doll::AugmentationSize, "CharInfo augmentation section");
    const std::int32_t first = reader.D(), second = reader.D();
    Zero(reader.D(), "augmentation");
    Demand(Between(first, 0, 0xFFFF) && Between(second, 0, 0xFFFF), "CharInfo augmentation components");
    // Only the first augmentation is kept. The others are still read and checked, because the
    // reader has to move past them.
    if (i > 0) continue;
    values.weaponVariation1 = first;
    values.weaponVariation2 = second;
  }
  Zero(reader.C(), "armor enchant");
  Demand(reader.H() == Doll::VisualSectionSize, "CharInfo visual section");
  values.equipment = std::make_shared<const Doll>(display, Doll::ReadSlots(reader, Doll::CharacterVisualSlots));
}

void CharInfoPacket::ReadSpeeds(WireReader& reader) {
  values.magicAttackSpeed = reader.D();
  values.physicalAttackSpeed = reader.D();
  // The result is gathered in one flag and demanded at the end. The &= does not short-circuit, so
  // each value is read even after a bad one.
  bool valid = values.magicAttackSpeed >= 0 && values.physicalAttackSpeed >= 0;
  for (double* speed : {&values.runSpeed, &values.walkSpeed, &values.swimRunSpeed, &values.swimWalkSpeed}) {
    valid &= IsMagnitude(*speed = reader.D());
  }
  reader.Skip(16);
  for (double* value :
       {&values.moveMultiplier, &values.attackMultiplier, &values.collisionRadius, &values.collisionHeight}) {
    valid &= IsMagnitude(*value = reader.F32());
  }
  Demand(valid, "CharInfo speed/dimensions");
}

void CharInfoPacket::ReadLookAndClan(WireReader& reader) {
  values.hairStyle = reader.D();
  values.hairColor = reader.D();
  values.face = reader.D();
  values.title = reader.SS(1024);
  const std::int32_t clan = reader.D();
  Demand(clan >= 0, "CharInfo clan identity");
  const std::int32_t crest = reader.D(), ally = reader.D(), allyCrest = reader.D();
  values.ObserveClan(clan, crest, ally, allyCrest);
}

void CharInfoPacket::ReadPosture(WireReader& reader) {
  // The wire tells whether the actor stands, so the flag is inverted: 1 gives sitting = false.
  values.sitting = !Flag(reader, "standing");
  values.running = Flag(reader, "running");
  inCombat = Flag(reader, "combat");
  const int mountType = reader.C();
  Demand(mountType <= E::LastMountType, "CharInfo mount type");
  values.ObserveStoreOperation(reader.C());
  cubics = Ids(reader, E::MaximumCubics, "cubic");
  Flag(reader, "party room");
  Demand(!HasDuplicates(cubics), "Duplicate CharInfo cubic");
  values.movementMedium = reader.C();
  Demand(values.movementMedium <= E::LastMedium, "CharInfo movement medium");
  reader.Skip(2);
  const std::int32_t mount = reader.D();
  Demand(mount == 0 || IsWireNpcId(mount), "CharInfo mount identity");
  // A mount's id is sent with NpcIdOffset added. Zero means no mount and is passed on as it is,
  // since subtracting the offset would give a negative id.
  values.ObserveMount(mountType, mount == 0 ? 0 : mount - NpcIdOffset);
}

void CharInfoPacket::ReadDistinctions(WireReader& reader) {
  values.classId = reader.D();
  Zero(reader.D(), "class");
  values.weaponEnchant = reader.C();
  for (int i = 0; i < 3; ++i) Zero(reader.C(), "weapon effect");
  reader.Skip(5);
  Flag(reader, "noble");
  const int heroMarker = reader.C();
  // The marker is 0 or 2, so Flag cannot read it: it would throw on 2.
  Demand(heroMarker == 0 || heroMarker == 2, "CharInfo hero marker");
  values.hero = heroMarker != 0;
  Flag(reader, "fishing");
  reader.Skip(WorldPosition::WireSize);  // the fishing spot
  values.nameColorBgr = reader.D();
  values.heading = reader.D();
  reader.Skip(3);
  values.titleColorBgr = reader.D();
  reader.Skip(5);
  Zero(reader.D(), "transformation");
  values.agathionId = reader.D();
  Demand(values.agathionId >= 0, "CharInfo agathion identity");
  Zero(reader.C(), "agathion");
}

void CharInfoPacket::ReadStatus(WireReader& reader) {
  // The order of this list is the wire order. There is no maximum for CP in it, which is why Apply
  // leaves maximumCpKnown alone.
  for (double* points : {&values.cp, &values.hp, &values.maxHp, &values.mp, &values.maxMp}) *points = reader.D();
  Zero(reader.C(), "status");
  abnormalEffects = Ids(reader, ActorCombatPresentation::MaximumAbnormalEffects, "abnormal");
  Zero(reader.C(), "true hero");
}

void CharInfoPacket::ReadTail(WireReader& reader, int sectionSize) {
  Demand(reader.C() == 1, "CharInfo hair accessories marker");
  reader.Skip(1);
  Zero(reader.D(), "ability points");
  Zero(reader.D(), "AFK animation");
  reader.Skip(4);
  Zero(reader.H(), "fame");
  // The class id was already read in ReadDistinctions. This second copy has to agree with it,
  // which helps to detect a shifted layout.
  const std::int32_t repeatedClass = reader.D();
  reader.Skip(8);
  const int nameSectionSize = reader.H();
  for (int i = 0; i < 2; ++i) Zero(reader.C(), "position marker");
  values.position = WorldPosition::Read(reader);
  reader.Skip(4);
  values.name = reader.SS(64);
  values.dead = Flag(reader, "dead");
  reader.Skip(1);
  for (int i = 0; i < 2; ++i) Zero(reader.D(), "position tail");
  reader.End();
  // A title of 5 units with 2 cubics and 1 abnormal effect makes 8 units, so the section must
  // state 413 + 2 * 8 = 429 bytes. A name of 6 units needs a name section of 32 + 2 * 6 = 44.
  const int units = Length16(values.title) + static_cast<int>(cubics.size() + abnormalEffects.size());
  Demand(values.classId >= 0 && repeatedClass == values.classId && sectionSize == SectionBaseSize + 2 * units &&
             nameSectionSize == NameSectionBaseSize + 2 * Length16(values.name),
         "CharInfo section size/class mismatch");
}

void CharInfoPacket::Apply(WorldEntity& actor, double now) const {
  // The identity is checked before the first write, so the values of one player are not copied
  // over another.
  actor.RequireIdentity(ObjectId(), "CharInfo actor identity");
  // Fields are copied by name rather than the whole entity, so whatever is not listed or set below
  // keeps its value. Read does not fill templateId and isNpc; copying them gives the actor the
  // defaults of a fresh entity.
  CopyFields(values, actor, &E::templateId, &E::isNpc, &E::name, &E::title, &E::race, &E::sex, &E::classId);
  CopyFields(values, actor, &E::equipment, &E::weaponEnchant, &E::weaponVariation1, &E::weaponVariation2, &E::hairStyle,
             &E::hairColor, &E::face, &E::hero);
  // This has to come before the speeds are copied, so that the packet's values stand wherever both
  // write the same field.
  actor.ApplyNpcSpeedBase();
  CopyFields(values, actor, &E::physicalAttackSpeed, &E::magicAttackSpeed, &E::runSpeed, &E::walkSpeed,
             &E::swimRunSpeed, &E::swimWalkSpeed, &E::running, &E::movementMedium, &E::moveMultiplier,
             &E::attackMultiplier, &E::collisionRadius, &E::collisionHeight);
  CopyFields(values, actor, &E::hp, &E::maxHp, &E::mp, &E::maxMp, &E::cp, &E::dead);
  CopyFields(values, actor, &E::reputation, &E::pvpFlag, &E::clanId, &E::clanCrestId, &E::allyId, &E::allyCrestId,
             &E::clanMembershipKnown);
  actor.relationKnown = true;

  CharacterStatsState& stats = actor.characterStats;
  // The points were copied into the actor above; the stat sheet only notes that they are known.
  stats.currentHpKnown = stats.maximumHpKnown = stats.currentMpKnown = stats.maximumMpKnown = true;
  stats.currentCpKnown = true;
  stats.runSpeed = values.runSpeed;
  stats.walkSpeed = values.walkSpeed;
  stats.moveMultiplier = values.moveMultiplier;
  stats.attackMultiplier = values.attackMultiplier;
  stats.physicalAttackSpeed = values.physicalAttackSpeed;
  stats.magicAttackSpeed = values.magicAttackSpeed;
  // The revision rises once, after all the stats are written.
  stats.Changed();

  actor.SetPosition(values.position);
  actor.SetHeading(values.heading);
  actor.ObserveSittingSnapshot(values.sitting, now);
  actor.ObserveStoreOperation(values.operationType);
  actor.ObserveNameColors(values.nameColorBgr, values.titleColorBgr);
  actor.ObserveMount(values.mountType, values.mountNpcId);
  actor.ObserveCubics(cubics, values.agathionId);
  actor.CombatVisuals().SetAbnormalEffects(abnormalEffects);
  // This relies on the dead flag copied above: a dead actor gets no attack stance even when the
  // packet marks it as in combat.
  actor.CombatVisuals().SetAttackStance(inCombat && !actor.dead);
  if (actor.dead) actor.moving = false;
}

}  // namespace orvessa
