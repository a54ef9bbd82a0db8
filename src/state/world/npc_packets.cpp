/*
 * Brings NPCs, summons and server objects into the actor table. Each info packet is first read
 * into a scratch entity and checked, and only then is the actor fetched and changed, so a rejected
 * packet leaves the table alone. NPCs and summons share one reader and one apply step, after which
 * each adds its own fields. The player's own summon is also updated from its pet info, which can
 * be full or partial.
 */
#include "state/world/npc_packets.h"

#include "state/packet_checks.h"
#include "state/world/component_mask.h"
#include "state/world/copy_fields.h"

namespace orvessa {

namespace {

using E = WorldEntity;
using Part = NpcComponent;

enum class Form { Npc, Summon };

// NPCs and summons share one frame and differ in a few components.
class CreatureReader {
 public:
  CreatureReader(WireReader& reader, Form form) : reader(reader), summon(form == Form::Summon) {}

  // Works once per reader, since the result is moved out. The four parts follow the layout of the
  // packet and cannot be reordered. Bad values are only noted along the way and rejected together
  // at the end, while a wrong component count stops the reading at once.
  WorldEntity Read() && {
    ReadHeader();
    ReadMotion();
    ReadPoints();
    ReadTail();
    Demand(valid && values.objectId >= 1, summon ? "Invalid summon identity/state" : "Invalid NPC identity/state");
    return std::move(values);
  }

 private:
  void ReadHeader() {
    values.objectId = reader.D();
    reader.Skip(1);
    Demand(reader.H() == Part::Count, summon ? "SummonInfo component revision" : "NpcInfo component revision");
    // One bit for each component: 40 components make a mask of 5 bytes.
    mask = ComponentMask(reader, Part::Count / 8);
    reader.Skip(1);
    values.attackable = Flag();
    reader.Skip(8);
    values.title = Text(Part::Title);
    reader.Skip(2);
    const std::int32_t npcId = reader.D();
    valid &= IsWireNpcId(npcId);
    // The offset is removed only from an id that passed the check, because the wire carries the
    // template id with NpcIdOffset added.
    if (valid) values.templateId = npcId - NpcIdOffset;
  }

  void ReadMotion() {
    values.position = WorldPosition::Read(reader);
    // A component that the mask lacks takes no bytes, and its field keeps the default of a new
    // entity. ApplyCreature copies the fields either way, so a missing component resets the
    // actor's value instead of preserving it.
    if (mask.Has(Part::Heading)) values.heading = reader.D();
    if (mask.Has(Part::AttackSpeeds)) {
      valid &= (values.physicalAttackSpeed = reader.D()) >= 0;
      valid &= (values.magicAttackSpeed = reader.D()) >= 0;
    }
    if (mask.Has(Part::Multipliers)) {
      valid &= IsMagnitude(values.moveMultiplier = reader.F32());
      valid &= IsMagnitude(values.attackMultiplier = reader.F32());
    }
    if (summon) {
      // The 12 bytes are the three item ids that an NPC's equipment would hold. A summon's are
      // passed over, and ApplySummonInfo supplies the empty equipment.
      SkipIf(Part::Equipment, 12);
    } else {
      values.npcEquipment = NpcEquipmentAppearance::Read(reader, mask.Has(Part::Equipment));
    }
    // The wire says whether the creature is alive, so the flag is inverted.
    values.dead = !Flag();
    values.running = Flag();
    if (mask.Has(Part::Medium)) valid &= (values.movementMedium = reader.C()) <= E::LastMedium;
  }

  void ReadPoints() {
    if (summon) SkipIf(Part::SummonTeam, 1);
    if (!summon && mask.Has(Part::Enchant)) values.weaponEnchant = reader.D();
    SkipIf(Part::Flying, 4);
    reader.Skip(4);
    if (mask.Has(Part::Hp)) values.hp = static_cast<double>(reader.Q());
    if (mask.Has(Part::Mp)) values.mp = reader.D();
    if (mask.Has(Part::MaxHp)) values.maxHp = static_cast<double>(reader.Q());
    if (mask.Has(Part::MaxMp)) values.maxMp = reader.D();
    if (summon) SkipIf(Part::SummonEntrance, 1);
  }

  void ReadTail() {
    values.name = Text(Part::Name);
    if (summon) reader.Skip(1);
    if (mask.Has(Part::Clan)) {
      // Negative ids are stored as 0.
      values.npcPledgeId = std::max(0, reader.D());
      reader.Skip(4);
      values.npcLargeCrestId = std::max(0, reader.D());
      reader.Skip(8);
    }
    reader.Skip(1);
    // A zero byte hides the name; other values show it.
    values.npcNameHidden = reader.C() == 0;
    reader.End();
  }

  // A byte above 1 reads as false and marks the packet as invalid, so a 2 is rejected by the final
  // check in Read and not here.
  bool Flag() {
    const int value = reader.C();
    valid &= value <= 1;
    return value == 1;
  }

  std::string Text(int component) { return mask.Has(component) ? reader.S(summon ? 128 : 1024) : std::string(); }

  // Steps over data that is not used, so that the fields after it are still read from the right
  // place.
  void SkipIf(int component, int bytes) {
    if (mask.Has(component)) reader.Skip(bytes);
  }

  WireReader& reader;
  bool summon;
  ComponentMask mask;
  WorldEntity values;
  bool valid = true;  // the values are judged once the whole packet has been read
};

void ApplyCreature(const WorldEntity& values, WorldEntity& actor, ActorTable& actors) {
  actor.isNpc = true;
  CopyFields(values, actor, &E::templateId, &E::name, &E::title, &E::attackable, &E::dead, &E::running,
             &E::movementMedium, &E::moveMultiplier, &E::attackMultiplier, &E::physicalAttackSpeed,
             &E::magicAttackSpeed, &E::hp, &E::mp, &E::maxHp, &E::maxMp);
  actor.SetPosition(values.position);
  actor.SetHeading(values.heading);
  // Info packets do not start a movement. They only end one when the creature is dead, and
  // otherwise leave the moving state as it was.
  if (actor.dead) actor.moving = false;
  actors.RememberNpcName(actor.templateId, actor.name);
}

}  // namespace

void ApplyNpcInfo(WireReader& reader, ActorTable& actors) {
  const WorldEntity values = CreatureReader(reader, Form::Npc).Read();
  WorldEntity& actor = actors.Entity(values.objectId);
  ApplyCreature(values, actor, actors);
  CopyFields(values, actor, &E::npcEquipment, &E::weaponEnchant, &E::npcPledgeId, &E::npcLargeCrestId,
             &E::npcNameHidden);
  actor.ApplyNpcSpeedBase();
}

void ApplySummonInfo(WireReader& reader, std::int32_t summonType, ActorTable& actors, std::int32_t playerId,
                     std::int32_t ownSummonId) {
  const WorldEntity values = CreatureReader(reader, Form::Summon).Read();
  // Must come before the actor is fetched, or the player's own entity would be turned into a
  // summon.
  Demand(values.objectId != playerId, "Invalid summon identity/state");
  WorldEntity& actor = actors.Entity(values.objectId);
  // A template id of 0 marks an actor that has had no info yet, so its destination starts where it
  // stands. This has to run before ApplyCreature, which sets the template id. A later info keeps
  // the destination of a walk in progress.
  if (actor.templateId == 0) actor.destination = values.position;
  ApplyCreature(values, actor, actors);
  actor.summonType = summonType;
  // Another id leaves the owner unchanged, so an ownership learned earlier is not cleared here.
  if (actor.objectId == ownSummonId) actor.summonOwnerId = playerId;
  // The speeds of the own companion come from its own info, which is more exact than the table.
  if (actor.summonOwnerId != playerId || !actor.npcSpeedBaseKnown) actor.ApplyNpcSpeedBase();
  // The summon form yields no equipment. Equipment that the actor already has is kept.
  if (!actor.npcEquipment) actor.npcEquipment = NpcEquipmentAppearance::Empty();
}

void MirrorOwnedSummon(const PetInfo& info, bool full, ActorTable& actors, std::int32_t playerId) {
  // Has to be looked up before Entity, which adds a missing actor. The answer is needed again
  // below to give only a new actor its first destination.
  const bool known = actors.Find(info.objectId);
  if (info.objectId == playerId || (!known && !full)) return;
  WorldEntity& actor = actors.Entity(info.objectId);
  actor.isNpc = true;
  actor.summonType = info.summonType;
  actor.summonOwnerId = playerId;
  actor.title = info.title;
  actor.level = info.level;
  actor.hp = static_cast<double>(info.hp);
  actor.maxHp = static_cast<double>(info.maxHp);
  actor.mp = static_cast<double>(info.mp);
  actor.maxMp = static_cast<double>(info.maxMp);
  // A partial update ends here, having refreshed the owner, type, title, level and points. The
  // name, speeds, position and state of life stay as they were.
  if (!full) return;

  actor.templateId = info.templateId;
  actor.name = info.name;
  actors.RememberNpcName(info.templateId, info.name);
  actor.attackable = false;
  actor.ApplySummonSpeedBase(info.runSpeed, info.walkSpeed);
  actor.moveMultiplier = info.moveMultiplier;
  actor.attackMultiplier = info.attackMultiplier;
  actor.physicalAttackSpeed = info.physicalAttackSpeed;
  actor.magicAttackSpeed = info.magicAttackSpeed;
  actor.SetPosition(info.position);
  actor.SetHeading(info.heading);
  if (!known) actor.destination = info.position;
  actor.running = info.running;
  actor.dead = info.dead;
  if (actor.dead) actor.moving = false;
  if (!actor.npcEquipment) actor.npcEquipment = NpcEquipmentAppearance::Empty();
}

void ApplyServerObjectInfo(WireReader& reader, ActorTable& actors) {
  WorldEntity values(reader.D());
  const std::int32_t npcId = reader.D();
  values.name = reader.S(1024);
  const std::int32_t attackable = reader.D();
  values.position = WorldPosition::Read(reader);
  values.heading = reader.D();
  bool valid = values.objectId >= 1 && IsWireNpcId(npcId) && Between(attackable, 0, 1);
  for (const auto field : {&E::moveMultiplier, &E::attackMultiplier, &E::collisionRadius, &E::collisionHeight}) {
    // The compound assignment evaluates its right side even when `valid` is already false. A
    // short-circuiting && would skip the read, and the later fields would then be taken from the
    // wrong bytes.
    valid &= IsMagnitude(values.*field = reader.F());
  }
  valid &= (values.hp = reader.D()) >= 0;
  valid &= (values.maxHp = reader.D()) >= 0;
  values.serverObjectType = reader.D();
  values.serverObjectEffect = reader.D();
  reader.End();
  Demand(valid, "ServerObjectInfo fields");

  WorldEntity& actor = actors.Entity(values.objectId);
  actor.isNpc = true;
  actor.templateId = npcId - NpcIdOffset;
  actor.attackable = attackable == 1;
  CopyFields(values, actor, &E::name, &E::moveMultiplier, &E::attackMultiplier, &E::collisionRadius,
             &E::collisionHeight, &E::hp, &E::maxHp, &E::serverObjectType, &E::serverObjectEffect);
  actor.ApplyNpcSpeedBase();
  actor.SetPosition(values.position);
  actor.SetHeading(values.heading);
  // Health decides only when there is a maximum: 0 of 500 is dead, but 0 of 0 says nothing and
  // keeps the earlier state.
  if (actor.maxHp != 0) actor.dead = actor.hp == 0;
  if (actor.dead) actor.moving = false;
  // Comes after the position and the moving state are settled. An object at rest gets its own
  // place as destination, while a moving one keeps its goal.
  if (!actor.moving) actor.destination = actor.position;
}

}  // namespace orvessa
