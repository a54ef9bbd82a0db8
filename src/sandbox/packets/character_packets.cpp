#include "sandbox/packets/character_packets.h"

#include <algorithm>
#include <numeric>

#include "runtime/text.h"
#include "sandbox/packets/packet_fields.h"
#include "state/lobby/lobby_opcodes.h"
#include "state/world/char_info_packet.h"
#include "state/world/world_opcodes.h"

namespace orvessa::packets {

namespace {

using Doll = EquipmentAppearance;
using Info = UserInfoPacket;
using Stat = std::optional<std::int32_t>;

Doll DollOf(const Snapshot<Doll>& equipment) { return equipment ? *equipment : Doll(); }

void WriteSlot(WireWriter& w, const CharacterSlot& slot) {
  w.S(slot.name).D(slot.objectId).S("").Zeros(12);
  w.D(slot.sex).D(slot.race).D(slot.baseClassId).D(0).B(At(slot.position)).F(slot.hp).F(slot.mp);
  w.Zeros(24).D(slot.level).Zeros(48);
  const Doll doll = DollOf(slot.equipment);
  for (int place = 0; place < Doll::SlotCount; ++place) w.D(doll.Display(place));
  for (const int place : Doll::SelectionVisualSlots) w.D(doll.Visual(place));
  w.Zeros(10).D(slot.hairStyle).D(slot.hairColor).D(slot.face).F(slot.maxHp).F(slot.maxMp);
  w.D(slot.deleteSeconds).D(slot.classId).D(slot.highlighted).C(0).Zeros(60).D(slot.active).Zeros(60);
}

WireWriter Stats16(std::initializer_list<Stat> stats) {
  WireWriter w;
  for (const Stat& stat : stats) w.H(stat.value_or(0));
  return w;
}

WireWriter CombatValues(const WorldEntity& p) {
  const CharacterStatsState& s = p.characterStats;
  WireWriter w;
  w.H(0).Q(s.physicalAttack.value_or(0)).D(p.physicalAttackSpeed);
  for (const Stat& stat : {s.physicalDefense, s.evasion, s.accuracy, s.physicalCritical}) w.D(stat.value_or(0));
  w.Q(s.magicAttack.value_or(0)).D(p.magicAttackSpeed).Zeros(8);
  return w.D(s.magicDefense.value_or(0)).D(0).D(s.magicCritical.value_or(0));
}

WireWriter Clan(const WorldEntity& p) {
  const ClanAuthority rights = p.clanAuthority ? *p.clanAuthority : ClanAuthority();
  WireWriter w;
  w.SS(p.title).H(rights.pledgeType).D(p.clanId).D(0).D(p.clanCrestId).D(rights.privileges).C(rights.leader);
  return w.D(p.allyId).D(p.allyCrestId).C(0);
}

// Returns the body of a component, without the unused bytes at the end of one with a fixed size.
WireWriter UserInfoBody(const WorldEntity& p, int component) {
  const CharacterStatsState& s = p.characterStats;
  WireWriter w;
  switch (component) {
    case Info::Identity: return w.SS(p.name).C(0).C(p.race).C(p.sex).D(0).D(p.classId).D(p.level).D(0);
    case Info::Attributes:
      return Stats16({s.strength, s.dexterity, s.constitution, s.intelligence, s.wit, s.mentality});
    case Info::MaximumPoints: return w.D(Whole(p.maxHp)).D(Whole(p.maxMp)).D(Whole(p.maxCp));
    case Info::CurrentPoints:
      w.D(Whole(p.hp)).D(Whole(p.mp)).D(Whole(p.cp));
      return w.Q(s.skillPoints.value_or(0)).Q(s.experience.value_or(0)).F(s.experienceFraction.value_or(0));
    case Info::Enchant: return w.C(p.weaponEnchant);
    case Info::Look: return w.D(p.hairStyle).D(p.hairColor).D(p.face);
    case Info::Store: return w.C(0).C(p.operationType);
    case Info::CombatValues: return CombatValues(p);
    case Info::ElementDefense:
      return Stats16({s.fireDefense, s.waterDefense, s.windDefense, s.earthDefense, s.holyDefense, s.darkDefense});
    case Info::Position: return w.B(At(p.position));
    case Info::Speeds:
      return w.H(Whole(p.runSpeed)).H(Whole(p.walkSpeed)).H(Whole(p.swimRunSpeed)).H(Whole(p.swimWalkSpeed));
    case Info::Multipliers: return w.F(p.moveMultiplier).F(p.attackMultiplier);
    case Info::Collision: return w.F(p.collisionRadius).F(p.collisionHeight);
    case Info::ElementAttack: return w.C(s.attackElement.value_or(0)).H(s.elementAttack.value_or(0));
    case Info::Clan: return Clan(p);
    case Info::Standing:
      w.C(p.pvpFlag).D(p.reputation).C(0).C(p.hero).C(0).D(s.pkKills.value_or(0)).D(s.pvpKills.value_or(0));
      return w.H(s.recommendationsLeft.value_or(0)).H(s.recommendations.value_or(0));
    case Info::Fame: return w.D(0).C(0).D(s.fame.value_or(0));
    case Info::MovementMode: return w.C(p.movementMedium).C(p.running);
    case Info::Colors: return w.D(p.nameColorBgr).D(p.titleColorBgr);
    case Info::AttributeBonuses:
      return Stats16(
          {s.strengthBonus, s.dexterityBonus, s.constitutionBonus, s.intelligenceBonus, s.witBonus, s.mentalityBonus});
    default: return w;
  }
}

void WriteComponent(WireWriter& w, const WorldEntity& player, int component) {
  if (component == Info::Relation) {
    w.D(0);
  } else if (component == Info::Trailer) {
    w.C(0);
  } else if (component == Info::FirstEmpty || component == Info::SecondEmpty) {
    w.H(0);
  } else {
    const WireWriter body = UserInfoBody(player, component);
    const int size = std::max(Info::BlockSizes.at(component), 2 + body.Length());
    w.H(size).B(body.Bytes()).Zeros(size - 2 - body.Length());
  }
}

void WriteEquipment(WireWriter& w, const WorldEntity& p) {
  const Doll doll = DollOf(p.equipment);
  w.H(Doll::DisplaySectionSize);
  for (const int place : Doll::CharacterDisplaySlots) w.D(doll.Display(place));
  w.H(Doll::AugmentationSize).D(p.weaponVariation1).D(p.weaponVariation2).D(0);
  for (int i = 1; i < Doll::AugmentationCount; ++i) w.H(Doll::AugmentationSize).Zeros(12);
  w.C(0).H(Doll::VisualSectionSize);
  for (const int place : Doll::CharacterVisualSlots) w.D(doll.Visual(place));
}

}  // namespace

Bytes CharacterList(std::span<const CharacterSlot> slots, int maximumSlots, bool creationLocked) {
  WireWriter w = Begin(LobbyOpcode::CharacterList);
  w.D(slots.size()).D(maximumSlots).C(creationLocked).Zeros(7);
  for (const CharacterSlot& slot : slots) WriteSlot(w, slot);
  return w.Bytes();
}

Bytes CharacterSelected(const WorldEntity& p, std::int32_t gameMinute) {
  const CharacterStatsState& s = p.characterStats;
  WireWriter w = Begin(LobbyOpcode::CharacterSelected);
  w.S(p.name).D(p.objectId).S(p.title).D(0).D(p.clanId).D(0).D(p.sex).D(p.race).D(p.classId).D(1);
  w.B(At(p.position)).F(p.hp).F(p.mp).Q(s.skillPoints.value_or(0)).Q(s.experience.value_or(0));
  w.D(p.level).D(p.reputation).D(s.pkKills.value_or(0)).D(gameMinute).D(0).D(p.classId);
  return w.Zeros(CharacterSelectedPacket::ReservedTailSize).Bytes();
}

Bytes UserInfo(const WorldEntity& player) {
  std::vector<int> all(Info::ComponentCount);
  std::iota(all.begin(), all.end(), 0);
  return UserInfo(player, std::move(all));
}

Bytes UserInfo(const WorldEntity& player, std::vector<int> components) {
  std::sort(components.begin(), components.end());
  WireWriter w = Begin(WorldOpcode::UserInfo);
  w.D(player.objectId).D(0).H(Info::ComponentCount).B(Mask(components, 4));
  for (const int component : components) WriteComponent(w, player, component);
  return w.Bytes();
}

Bytes CharInfo(const WorldEntity& p) {
  const ActorCombatPresentation visuals = p.combatVisuals.value_or(ActorCombatPresentation());
  const IdList &cubics = *p.cubics, &effects = *visuals.abnormalEffects;
  WireWriter w = Begin(WorldOpcode::CharInfo);
  w.H(CharInfoPacket::SectionBaseSize + 2 * (Length16(p.title) + cubics.size() + effects.size()));
  w.D(p.objectId).H(p.race).C(p.sex).D(p.classId);
  WriteEquipment(w, p);
  w.C(p.pvpFlag).D(p.reputation).D(p.magicAttackSpeed).D(p.physicalAttackSpeed);
  w.D(Whole(p.runSpeed)).D(Whole(p.walkSpeed)).D(Whole(p.swimRunSpeed)).D(Whole(p.swimWalkSpeed)).Zeros(16);
  w.F32(p.moveMultiplier).F32(p.attackMultiplier).F32(p.collisionRadius).F32(p.collisionHeight);
  w.D(p.hairStyle).D(p.hairColor).D(p.face).SS(p.title).D(p.clanId).D(p.clanCrestId).D(p.allyId).D(p.allyCrestId);
  w.C(!p.sitting).C(p.running).C(visuals.attackStance).C(p.mountType).C(p.operationType);
  w.D(cubics.size()).B(Ids(cubics)).C(0);
  w.C(p.movementMedium).H(0).D(p.Mounted() ? NpcIdOffset + p.mountNpcId : 0);
  w.D(p.classId).D(0).C(p.weaponEnchant).Zeros(3).C(0).D(0).C(0).C(p.hero ? 2 : 0).C(0).B(At({}));
  w.D(p.nameColorBgr).D(p.heading).C(0).H(0).D(p.titleColorBgr).C(0).D(0).D(0).D(p.agathionId).C(0);
  w.D(Whole(p.cp)).D(Whole(p.hp)).D(Whole(p.maxHp)).D(Whole(p.mp)).D(Whole(p.maxMp)).C(0);
  w.D(effects.size()).B(Ids(effects)).C(0);
  w.C(1).C(0).D(0).D(0).D(0).H(0).D(p.classId).D(0).D(0);
  w.H(CharInfoPacket::NameSectionBaseSize + 2 * Length16(p.name)).C(0).C(0).B(At(p.position)).D(0);
  return w.SS(p.name).C(p.dead).C(0).D(0).D(0).Bytes();
}

}  // namespace orvessa::packets
