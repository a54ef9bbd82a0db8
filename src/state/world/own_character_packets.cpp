/*
 * Decodes the two packets that describe the player's own character and applies them to its entity.
 * UserInfo is made of optional components: a mask tells which ones follow, each is read into a
 * scratch entity, and Apply transfers only what was present. CharSelected has one fixed layout and
 * is transferred whole. Both keep detailed figures in a separate stats object that is merged into
 * the actor's own at the end.
 */
#include "state/world/own_character_packets.h"

#include <algorithm>

#include "state/packet_checks.h"
#include "state/world/copy_fields.h"

namespace orvessa {

namespace {

using E = WorldEntity;

constexpr int NameLength = 64, TitleLength = 1024;

std::int16_t ReadSigned16(WireReader& reader) { return static_cast<std::int16_t>(reader.H()); }

// The fold over the comma operator runs from left to right, so the order of the arguments is the
// order on the wire. Values are sign-extended: the bytes FF FF give -1, where the unsigned version
// below gives 65535.
template <class... Field>
void ReadSigned16Into(WireReader& reader, Field&... fields) {
  ((fields = ReadSigned16(reader)), ...);
}

template <class... Field>
void ReadUnsigned16Into(WireReader& reader, Field&... fields) {
  ((fields = reader.H()), ...);
}

// Both packets share this rule for a plausible character, so a change here affects the acceptance
// of either.
bool IsCharacter(const WorldEntity& values) {
  return UserInfoPacket::SupportedRace(values.race) && Between(values.sex, 0, 1) && values.classId >= 0 &&
         values.level >= 1;
}

void ReadIdentity(WireReader& body, WorldEntity& values) {
  values.name = body.SS(NameLength);
  body.Skip(1);
  values.race = body.C();
  values.sex = body.C();
  body.Skip(4);
  values.classId = body.D();
  values.level = body.D();
  body.Skip(4);
  body.End();
  Demand(IsCharacter(values), "UserInfo character identity");
}

void ReadCurrentPoints(WireReader& body, WorldEntity& values) {
  CharacterStatsState& stats = values.characterStats;
  values.hp = body.D();
  values.mp = body.D();
  values.cp = body.D();
  // The flags tell current points that were received from ones that merely hold their default.
  stats.currentHpKnown = stats.currentMpKnown = stats.currentCpKnown = true;
  stats.skillPoints = body.Q();
  stats.experience = body.Q();
  stats.experienceFraction = body.F();
  // Refuses NaN and the infinities, which a double from the wire can encode.
  Demand(std::isfinite(*stats.experienceFraction), "UserInfo experience fraction");
}

void ReadCombatValues(WireReader& body, WorldEntity& values) {
  CharacterStatsState& stats = values.characterStats;
  body.Skip(2);
  stats.physicalAttack = body.Q();
  // The speed is stored twice because Apply hands over the entity's fields and the stats by
  // separate routes. The same goes for the casting speed below.
  stats.physicalAttackSpeed = values.physicalAttackSpeed = body.D();
  stats.physicalDefense = body.D();
  stats.evasion = body.D();
  stats.accuracy = body.D();
  stats.physicalCritical = body.D();
  stats.magicAttack = body.Q();
  stats.magicAttackSpeed = values.magicAttackSpeed = body.D();
  body.Skip(8);
  stats.magicDefense = body.D();
  body.Skip(4);
  stats.magicCritical = body.D();
  Demand(values.physicalAttackSpeed >= 0 && values.magicAttackSpeed >= 0, "UserInfo attack speed");
}

void ReadClan(WireReader& body, WorldEntity& values) {
  values.title = body.SS(TitleLength);
  // Separate declarators are read in order, so the pledge type comes before the clan id. The
  // longer declaration below depends on the same rule.
  const std::int32_t pledgeType = ReadSigned16(body), clan = body.D();
  body.Skip(4);
  const std::int32_t crest = body.D(), privileges = body.D(), leader = body.C(), ally = body.D(), allyCrest = body.D();
  body.Skip(1);
  body.End();
  // The leader mark may be 0 or 1 inside a clan but must be 0 without one: clan 0 with leader 1 is
  // rejected.
  Demand(clan >= 0 && leader <= (clan == 0 ? 0 : 1), "UserInfo clan authority");
  values.ObserveClan(clan, crest, ally, allyCrest);
  values.ObserveClanAuthority(clan, pledgeType, privileges, leader == 1);
}

void ReadStanding(WireReader& body, WorldEntity& values) {
  CharacterStatsState& stats = values.characterStats;
  values.pvpFlag = body.C();
  Demand(values.pvpFlag <= E::LastPvpFlag, "UserInfo PvP flag");
  stats.reputation = values.reputation = body.D();
  // NameplateColors ignores the reputation and the PvP flag of a player until this is set, so it
  // belongs with the reading of both.
  values.relationKnown = true;
  body.Skip(1);
  values.hero = body.C() != 0;
  body.Skip(1);
  stats.pkKills = body.D();
  stats.pvpKills = body.D();
  Demand(stats.pkKills >= 0 && stats.pvpKills >= 0, "UserInfo PK/PvP kills");
  ReadUnsigned16Into(body, stats.recommendationsLeft, stats.recommendations);
}

}  // namespace

UserInfoPacket UserInfoPacket::Read(WireReader& reader) {
  UserInfoPacket packet;
  packet.values.objectId = reader.D();
  reader.Skip(4);
  const int count = reader.H();
  // Without the expected number of components, the bits and sizes used below would not match the
  // packet.
  Demand(packet.ObjectId() >= 1 && count == ComponentCount, "UserInfo identity/component revision");
  packet.mask = ComponentMask(reader, 4);
  // Checks the two bits right after the known components. The loop below does not visit them, so
  // their data would otherwise be left unread.
  DemandSupported(!packet.Has(ComponentCount) && !packet.Has(ComponentCount + 1),
                  "Unsupported UserInfo component mask");
  // Components follow one another in ascending order without a tag, so each must consume exactly
  // its own bytes or the next one is misread.
  for (int component = 0; component < ComponentCount; ++component) {
    if (packet.Has(component)) packet.ReadComponent(component, reader);
  }
  reader.End();
  return packet;
}

void UserInfoPacket::ReadComponent(int component, WireReader& reader) {
  // Relation and Trailer have no size in front, so they must be handled before the size is read.
  if (component == Relation) return reader.Skip(4);
  if (component == Trailer) return reader.Skip(1);
  const int size = reader.H();
  if (component == FirstEmpty || component == SecondEmpty) return Demand(size == 0, "UserInfo empty component size");
  // The size includes its own two bytes: a size of 14 leaves a body of 12. The lower bound keeps
  // the subtraction from going negative, and the upper one keeps the body within the packet.
  Demand(size >= 2 && size - 2 <= reader.Remaining(), "UserInfo component length");
  // A zero in BlockSizes stands for a component of variable length, for which only the bounds
  // above apply.
  Demand(BlockSizes[component] == 0 || size == BlockSizes[component], "UserInfo component revision/size");
  // The body gets a reader of its own, so its fields cannot run into the next component. The outer
  // reader has already passed the whole block, whatever part of it ReadBody uses.
  WireReader body(reader.View(size - 2));
  ReadBody(component, body);
}

// The size of a fixed body has been checked already. Fields that are left unread at its end are not used.
void UserInfoPacket::ReadBody(int component, WireReader& body) {
  CharacterStatsState& stats = values.characterStats;
  switch (component) {
    case Identity: return ReadIdentity(body, values);
    case Attributes:
      return ReadUnsigned16Into(body, stats.strength, stats.dexterity, stats.constitution, stats.intelligence,
                                stats.wit, stats.mentality);
    case MaximumPoints:
      values.maxHp = body.D();
      values.maxMp = body.D();
      values.maxCp = body.D();
      // Set together because the component always carries all three maximums.
      stats.maximumHpKnown = stats.maximumMpKnown = stats.maximumCpKnown = true;
      return;
    case CurrentPoints: return ReadCurrentPoints(body, values);
    case Enchant: values.weaponEnchant = body.C(); return;
    case Look:
      values.hairStyle = body.D();
      values.hairColor = body.D();
      values.face = body.D();
      return;
    case Store:
      body.Skip(1);
      // Kept outside the scratch entity and left unset when the component is absent, so that Apply
      // can tell whether there is an operation to report.
      operationType = body.C();
      return Demand(*operationType <= StoreOperation::Last, "UserInfo operation type");
    case CombatValues: return ReadCombatValues(body, values);
    case ElementDefense:
      // Read as signed, so a defence below zero keeps its sign. The attribute bonuses further down
      // are treated alike.
      return ReadSigned16Into(body, stats.fireDefense, stats.waterDefense, stats.windDefense, stats.earthDefense,
                              stats.holyDefense, stats.darkDefense);
    case Position: values.position = WorldPosition::Read(body); return;
    case Speeds:
      ReadUnsigned16Into(body, values.runSpeed, values.walkSpeed, values.swimRunSpeed, values.swimWalkSpeed);
      // The stats repeat only the two ground speeds; the swimming speeds stay on the entity alone.
      stats.runSpeed = values.runSpeed;
      stats.walkSpeed = values.walkSpeed;
      return;
    case Multipliers:
      stats.moveMultiplier = values.moveMultiplier = body.F();
      stats.attackMultiplier = values.attackMultiplier = body.F();
      return Demand(IsMagnitude(values.moveMultiplier) && IsMagnitude(values.attackMultiplier),
                    "UserInfo speed multiplier");
    case Collision:
      values.collisionRadius = body.F();
      values.collisionHeight = body.F();
      return Demand(IsMagnitude(values.collisionRadius) && IsMagnitude(values.collisionHeight),
                    "UserInfo collision dimensions");
    case ElementAttack:
      stats.attackElement = body.C();
      stats.elementAttack = body.H();
      return;
    case Clan: return ReadClan(body, values);
    case Standing: return ReadStanding(body, values);
    case Fame:
      body.Skip(5);
      stats.fame = body.D();
      return Demand(stats.fame >= 0, "UserInfo fame");
    case MovementMode:
      values.movementMedium = body.C();
      values.running = CheckedFlag(body.C(), "UserInfo movement mode");
      return Demand(values.movementMedium <= E::LastMedium, "UserInfo movement mode");
    case Colors:
      values.nameColorBgr = body.D();
      values.titleColorBgr = body.D();
      return;
    case AttributeBonuses:
      return ReadSigned16Into(body, stats.strengthBonus, stats.dexterityBonus, stats.constitutionBonus,
                              stats.intelligenceBonus, stats.witBonus, stats.mentalityBonus);
  }
}

// The identity is checked first, so a packet for another actor changes nothing. Values go over by
// three routes: plain copies for the fields of components that came, the actor's own methods for
// clan rights, store, position and colours, and a merge for the stats.
void UserInfoPacket::Apply(WorldEntity& actor) const {
  actor.RequireIdentity(ObjectId(), "UserInfo actor identity");
  // Copies fields only if their component was in the mask. Without this test, a packet that brings
  // just new points would overwrite the name, level and the rest with defaults from the scratch
  // entity. A new field must be listed under the component that reads it.
  const auto take = [&](Component component, auto... fields) {
    if (Has(component)) CopyFields(values, actor, fields...);
  };
  take(Identity, &E::name, &E::race, &E::sex, &E::classId, &E::level);
  take(Enchant, &E::weaponEnchant);
  take(Look, &E::hairStyle, &E::hairColor, &E::face);
  take(MaximumPoints, &E::maxHp, &E::maxMp, &E::maxCp);
  take(CurrentPoints, &E::hp, &E::mp, &E::cp);
  take(CombatValues, &E::physicalAttackSpeed, &E::magicAttackSpeed);
  take(Speeds, &E::runSpeed, &E::walkSpeed, &E::swimRunSpeed, &E::swimWalkSpeed);
  take(Multipliers, &E::moveMultiplier, &E::attackMultiplier);
  take(Collision, &E::collisionRadius, &E::collisionHeight);
  take(MovementMode, &E::running, &E::movementMedium);
  take(Standing, &E::reputation, &E::pvpFlag, &E::hero, &E::relationKnown);
  take(Clan, &E::title, &E::clanId, &E::clanCrestId, &E::allyId, &E::allyCrestId, &E::clanMembershipKnown);
  // Present only after a clan component has been read.
  if (const auto& rights = values.clanAuthority) {
    actor.ObserveClanAuthority(rights->clanId, rights->pledgeType, rights->privileges, rights->leader);
  }
  if (operationType) actor.ObserveStoreOperation(*operationType);
  if (Has(Position)) actor.SetPosition(values.position);
  if (Has(Colors)) actor.ObserveNameColors(values.nameColorBgr, values.titleColorBgr);
  // There is no mask test here, since the stats carry their own marks of what was received, such
  // as currentHpKnown.
  actor.characterStats.Merge(values.characterStats);
}

CharacterSelectedPacket CharacterSelectedPacket::Read(WireReader& reader) {
  CharacterSelectedPacket packet;
  WorldEntity& values = packet.values;
  CharacterStatsState& stats = values.characterStats;
  values.name = reader.S(NameLength);
  values.objectId = reader.D();
  values.title = reader.S(TitleLength);
  reader.Skip(4);
  values.clanId = reader.D();
  // The fields with a fixed value serve as a check of the layout: if the fields before them had
  // shifted, these would rarely match.
  Demand(reader.D() == 0, "CharSelected reserved header");
  values.sex = reader.D();
  values.race = reader.D();
  values.classId = reader.D();
  Demand(reader.D() == 1, "CharSelected active marker");
  values.position = WorldPosition::Read(reader);
  values.hp = reader.F();
  values.mp = reader.F();
  stats.skillPoints = reader.Q();
  stats.experience = reader.Q();
  values.level = reader.D();
  // Goes to the stats only. The entity's reputation and relationKnown are left to UserInfo, so
  // this packet does not affect the name colour.
  stats.reputation = reader.D();
  stats.pkKills = reader.D();
  const std::int32_t minute = reader.D();
  // The class id is sent a second time and must agree with the first. The second read is skipped
  // if the first value is not 0, but the check then fails anyway.
  Demand(reader.D() == 0 && reader.D() == values.classId, "CharSelected class/tail revision");
  const ByteSpan tail = reader.View(ReservedTailSize);
  Demand(std::all_of(tail.begin(), tail.end(), [](Byte b) { return b == 0; }), "CharSelected reserved tail");
  reader.End();
  // Judged after the whole packet has been read. IsCharacter covers race, sex, class and level,
  // and the rest is checked here.
  Demand(values.objectId >= 1 && values.clanId >= 0 && IsCharacter(values) && IsMagnitude(values.hp) &&
             IsMagnitude(values.mp) && stats.skillPoints >= 0 && stats.experience >= 0 && stats.pkKills >= 0,
         "CharSelected character/resources");
  // The packet has current health and mana but no combat points or maximums, so those are not
  // marked as known.
  stats.currentHpKnown = stats.currentMpKnown = values.clanMembershipKnown = true;
  // A minute outside the day leaves the game time unset instead of rejecting the character. The
  // last accepted value is one less than MinutesPerDay.
  if (Between(minute, 0, MinutesPerDay - 1)) packet.gameMinute = minute;
  return packet;
}

// Copies its fields without any mask, because the fixed layout has supplied them all. The identity
// check must stay ahead of the copy.
void CharacterSelectedPacket::Apply(WorldEntity& actor) const {
  actor.RequireIdentity(ObjectId(), "CharSelected actor identity");
  CopyFields(values, actor, &E::name, &E::title, &E::race, &E::sex, &E::classId, &E::level, &E::position, &E::hp,
             &E::mp, &E::clanId, &E::clanMembershipKnown);
  actor.characterStats.Merge(values.characterStats);
}

}  // namespace orvessa
