/*
 * Checks that what the server tells about players, NPCs, summons and objects ends up in
 * WorldState. The sample writers turn an entity into packet bytes, Apply decodes them, and the
 * stored entity is compared with the one that was sent, so writer and reader must agree field by
 * field. Further cases bend single bytes of good packets and expect a refusal with a certain
 * message. The last ones check the speed table, name colours and look names without a world.
 */
#include <cmath>

#include "samples.h"
#include "state/packet_checks.h"
#include "state/world/character_look.h"
#include "state/world/nameplate_colors.h"
#include "state/world/npc_speed_table.h"
#include "state/world/world_opcodes.h"

namespace orvessa {
namespace {

using namespace samples;
using namespace packets;
using E = WorldEntity;
using Info = UserInfoPacket;

// Takes pointers to members and ties the chosen fields of both entities into tuples of references,
// so one assertion compares them all without copying. Fields that are not listed are not checked.
template <class... Field>
void ExpectSame(const E& got, const E& sent, Field... fields) {
  EXPECT_EQ(std::tie(got.*fields...), std::tie(sent.*fields...));
}

void ExpectSameCreature(const E& got, const E& sent) {
  ExpectSame(got, sent, &E::name, &E::title, &E::position, &E::hp, &E::maxHp, &E::mp, &E::maxMp,
             &E::physicalAttackSpeed, &E::magicAttackSpeed, &E::moveMultiplier, &E::attackMultiplier, &E::isNpc,
             &E::templateId);
}

void ExpectSamePlayer(const E& got, const E& sent) {
  ExpectSameCreature(got, sent);
  ExpectSame(got, sent, &E::race, &E::sex, &E::classId, &E::hairStyle, &E::hairColor, &E::face, &E::cp, &E::runSpeed,
             &E::walkSpeed, &E::swimRunSpeed, &E::swimWalkSpeed, &E::collisionRadius, &E::collisionHeight);
  ExpectSame(got, sent, &E::reputation, &E::pvpFlag, &E::hero, &E::clanId, &E::clanCrestId, &E::allyId, &E::allyCrestId,
             &E::clanMembershipKnown, &E::nameColorBgr, &E::titleColorBgr, &E::nameColorKnown, &E::weaponEnchant);
  EXPECT_TRUE(got.relationKnown);
}

std::vector<CharacterSlot> Listed(const Bytes& packet) {
  WireReader reader = BodyOf(packet);
  return WorldState::Characters(reader);
}

TEST(ActorInfo, TheOwnCharacterArrivesWithEveryValue) {
  const WorldState world = PopulatedWorld();
  const E sent = Player(Me), &got = *world.Player();
  ExpectSamePlayer(got, sent);
  ExpectSame(got, sent, &E::level, &E::maxCp);
  EXPECT_EQ(*got.clanAuthority, (ClanAuthority{Me, 61, -1, 0x30, false}));

  // The expected stats start from the sample and are then overwritten with literals, so a change
  // to the sample's speeds or reputation has to be repeated here.
  CharacterStatsState stats = sent.characterStats;
  stats.revision = 1;
  stats.runSpeed = 140, stats.walkSpeed = 80, stats.moveMultiplier = 1.25, stats.attackMultiplier = 1.5;
  stats.physicalAttackSpeed = 500, stats.magicAttackSpeed = 333, stats.reputation = 77;
  stats.currentHpKnown = stats.maximumHpKnown = stats.currentMpKnown = stats.maximumMpKnown = true;
  stats.currentCpKnown = stats.maximumCpKnown = true;
  EXPECT_TRUE(got.characterStats == stats);
}

TEST(ActorInfo, APartialInfoChangesOnlyItsComponents) {
  WorldState world = PopulatedWorld();
  // blank is empty but for its id and position. If Apply read more than the position from this
  // packet, an empty value would replace a known one and the whole-entity comparison below would
  // fail. Component 21 is sent along and must change nothing; each of the two revisions rises by
  // one.
  E expected = *world.Player(), blank(Me);
  blank.position = expected.position = {7, 8, 9};
  ++expected.positionRevision;
  ++expected.characterStats.revision;
  ASSERT_TRUE(world.Apply(UserInfo(blank, {Info::Position, 21}), 1));
  EXPECT_TRUE(*world.Player() == expected);
  EXPECT_EQ(world.lastAppearanceObjectId, Me);

  world.Apply(UserInfo(Player(Me)), 2);
  EXPECT_EQ(world.Player()->clanAuthority, expected.clanAuthority);  // equal rights stay the same object
  world.Apply(MoveType(Me, true), 3);
  EXPECT_EQ(world.lastAppearanceObjectId, 0);
}

TEST(ActorInfo, AnotherPlayerArrivesWithEveryValue) {
  E sent = Player(Other);
  sent.sitting = true;
  sent.ObserveMount(0, 12621);
  sent.ObserveCubics(IdList{9, 4}, 1539);
  sent.CombatVisuals().SetAbnormalEffects(IdList{3, 21});
  sent.CombatVisuals().SetAttackStance(true);
  const Bytes packet = CharInfo(sent);
  // The opcode is followed by exactly the two sections whose sizes the packet tells.
  EXPECT_EQ(packet.size(), 3 + (413 + 2 * (5 + 2 + 2)) + (32 + 2 * 7));

  WorldState world;
  ASSERT_TRUE(world.Apply(packet, 1));
  const E& got = *world.Find(Other);
  ExpectSamePlayer(got, sent);
  ExpectSame(got, sent, &E::heading, &E::sitting, &E::weaponVariation1, &E::weaponVariation2, &E::mountNpcId,
             &E::agathionId);
  EXPECT_TRUE(got.equipment->Same(sent.equipment.get()));
  EXPECT_EQ(got.equipment->Effective(14), 2014);
  EXPECT_EQ(got.equipment->Effective(13), 1013);
  EXPECT_TRUE(got.FlyingMounted());
  EXPECT_EQ(*got.cubics, (IdList{9, 4}));
  // Stealth is not set by name above; it has to follow from the abnormal effects 3 and 21 in the
  // packet.
  EXPECT_TRUE(got.combatVisuals->stealth && got.combatVisuals->attackStance);
  EXPECT_EQ(world.PlayerId(), 0);

  // The equipment block begins 16 bytes into the packet, so its decoder can be run by itself on
  // the rest.
  WireReader equipment(ByteSpan(packet).subspan(16));
  EXPECT_EQ(EquipmentAppearance::Character(equipment), *sent.equipment);
}

TEST(ActorInfo, ASnapshotDoesNotUndoSittingDown) {
  WorldState world = PopulatedWorld();
  world.Apply(WaitType(Other, Posture::Sit, {}), 10);
  // The sample stands, and a snapshot may have been made before the actor sat down. For 2.5 s
  // after the posture packet at 10 the snapshot's posture is ignored: 12.4 is too early, 12.5
  // counts.
  world.Apply(CharInfo(Player(Other)), 12.4);
  EXPECT_TRUE(world.Find(Other)->sitting);
  world.Apply(CharInfo(Player(Other)), 12.5);
  EXPECT_FALSE(world.Find(Other)->sitting);
}

TEST(ActorInfo, AnNpcTakesItsSpeedsFromTheTableAndLeavesItsName) {
  WorldState world = PopulatedWorld();
  const E sent = Npc(Wolf), &got = *world.Find(Wolf);
  ExpectSameCreature(got, sent);
  ExpectSame(got, sent, &E::heading, &E::attackable, &E::weaponEnchant, &E::npcPledgeId, &E::npcLargeCrestId,
             &E::npcNameHidden);
  EXPECT_TRUE(got.npcEquipment->SameHands(sent.npcEquipment.get()));
  EXPECT_EQ(got.MovementSpeed(), 49 * 1.25);

  // This packet has only the fields that are always there.
  WireWriter bare = Begin(WorldOpcode::NpcInfo).D(Wolf).C(0).H(40).Zeros(5).C(0).C(0).D(0).D(0).H(0).D(1000002);
  ASSERT_TRUE(world.Apply(bare.B(At({})).C(1).C(0).D(0).C(0).C(0).Bytes(), 1));
  // Fields left out of the packet do not keep their old values: name and hp are cleared, and
  // without base speeds the movement speed falls back to 60.
  EXPECT_EQ(std::tuple(got.name, got.hp, got.npcSpeedBaseKnown, got.npcNameHidden), std::tuple("", 0, false, true));
  EXPECT_EQ(got.MovementSpeed(), 60);
  EXPECT_EQ(got.npcEquipment, NpcEquipmentAppearance::Empty());
  // Names are remembered by template, so Wolf's outlives the packet that emptied the entity's own.
  // The bare packet brought no name, and so there is none under 2.
  EXPECT_EQ(world.TryNpcName(20001), "Волк");
  EXPECT_EQ(world.TryNpcName(2), std::nullopt);
}

TEST(ActorInfo, ASummonStandsStillWhenItIsFirstSeen) {
  WorldState world = PopulatedWorld();
  E sent = Npc(301);
  sent.summonType = orvessa::PetInfo::PetKind;
  world.Apply(SummonInfo(sent), 1);
  // got stays bound across the later Apply calls, which works because known actors are updated in
  // place. The first sight sets the destination to the position; the second SummonInfo must not,
  // or it would stop a walk already under way.
  const E& got = *world.Find(301);
  ExpectSameCreature(got, sent);
  EXPECT_EQ(got.summonType, 2);
  EXPECT_EQ(got.destination, sent.position);
  world.Apply(MoveToLocation(301, {5, 5, 5}, {}), 2);
  world.Apply(SummonInfo(sent), 3);
  EXPECT_EQ(got.destination, (WorldPosition{5, 5, 5}));
}

TEST(ActorInfo, AServerObjectDiesOnlyWhenItHasPoints) {
  WorldState world;
  E sent = Npc(303);
  // The rows build on each other, as they all describe object 303. 0/0 says nothing about life: it
  // leaves a new object alive in the first row and a dead one dead in the third. 0/100 kills, and
  // 1/100 brings it back.
  for (const auto& [hp, maxHp, dead] : {std::tuple{0, 0, false}, {0, 100, true}, {0, 0, true}, {1, 100, false}}) {
    sent.hp = hp, sent.maxHp = maxHp;
    world.Apply(ServerObjectInfo(sent), 1);
    EXPECT_EQ(world.Find(303)->dead, dead) << hp << "/" << maxHp;
  }
}

TEST(ActorInfo, WrongInfosAreRefusedByName) {
  WorldState world = PopulatedWorld();
  const auto own = [](int component) { return UserInfo(Player(Me), {component}); };
  const Bytes other = CharInfo(Player(Other)), npc = NpcInfo(Npc(Wolf));
  E twoCubics = Player(Other);
  twoCubics.cubics = std::make_shared<const IdList>(IdList{4, 4});
  // Each row pairs a bent packet with the message of the check that must catch it. With writes at
  // a byte offset, counted from the end when negative, and the value's type sets the width: a
  // plain int covers four bytes, hence Byte where one field alone may change. The size 18 at
  // offset 15 appears twice: in the lengthened packet it is refused as a wrong size, in the normal
  // one as a wrong length.
  ExpectRefusals([&](ByteSpan packet) { world.Apply(packet, 1); },
                 {
                     {With<Byte>(own(10), 9, 29), "UserInfo identity/component revision"},
                     {With<Byte>(own(10), 14, 1), "?Unsupported UserInfo component mask"},
                     {With<Byte>(Longer(own(21)), 15, 18), "UserInfo component revision/size"},
                     {With<Byte>(own(21), 15, 18), "UserInfo component length"},
                     {With<Byte>(own(27), 15, 2), "UserInfo empty component size"},
                     {With<Byte>(own(7), 18, 10), "UserInfo operation type"},
                     {With(own(12), 17, std::nan("")), "UserInfo speed multiplier"},
                     {With<Byte>(own(1), -18, 7), "UserInfo character identity"},
                     {With<Byte>(other, 3, other[3] + 2), "CharInfo section size/class mismatch"},
                     {With<Byte>(other, -46, 45), "CharInfo section size/class mismatch"},
                     {With<Byte>(other, -10, 2), "CharInfo flag dead"},
                     {With(other, -4, 1), "CharInfo reserved position tail"},
                     {With(other, 18, -1), "Negative equipment appearance id"},
                     {With(other, 68, 65536), "CharInfo augmentation components"},
                     {CharInfo(twoCubics), "Duplicate CharInfo cubic"},
                     {With<Byte>(npc, 6, 41), "NpcInfo component revision"},
                     {With<Byte>(npc, 14, 2), "Invalid NPC identity/state"},
                     {SummonInfo(Npc(Me)), "Invalid summon identity/state"},
                     {With(ServerObjectInfo(Npc(303)), 5, 1000000), "ServerObjectInfo fields"},
                 });
}

TEST(ActorInfo, SelectingACharacterStartsTheGameClock) {
  ManualClock clock;
  WorldState world(clock);
  const auto select = [&](int minute) {
    const Bytes packet = CharacterSelected(Player(Me), minute);
    WireReader reader = BodyOf(packet);
    world.Selected(reader);
  };
  EXPECT_EQ(world.GameMinuteOfDay(), -1);
  clock.Advance(1000);
  select(1439);
  ExpectSame(*world.Player(), Player(Me), &E::name, &E::title, &E::race, &E::sex, &E::classId, &E::level, &E::position,
             &E::hp, &E::mp, &E::clanId);
  EXPECT_EQ(world.pet.OwnerId(), Me);
  clock.Advance(25);
  // Ten seconds make one game minute, counted from the selection and not from the clock's start:
  // 1439 plus 2.5 is 1441.5, which wraps at 1440 to 1.5. A minute of 1440 is out of range and
  // makes the time unknown again, shown as -1.
  EXPECT_EQ(world.GameMinuteOfDay(), 1);
  EXPECT_FLOAT_EQ(world.GameMinuteOfDayExact(), 1.5f);
  select(1440);
  EXPECT_EQ(world.GameMinuteOfDayExact(), -1);
}

TEST(ActorInfo, TheCharacterListHoldsUpToSevenCharactersOfTheLobbysRaces) {
  CharacterSlot stranger = Slot(2);
  stranger.race = 5;
  const auto slots = Listed(CharacterList(std::vector{Slot(1), Slot(2)}));
  ASSERT_EQ(slots.size(), 2);
  // Equipment is dereferenced so that its contents are compared; the sent and the decoded slot
  // hold different objects.
  const auto fields = [](const CharacterSlot& s) {
    return std::tuple(s.slot, s.objectId, s.sex, s.race, s.classId, s.baseClassId, s.level, s.deleteSeconds, s.name,
                      s.position, s.hp, s.mp, s.maxHp, s.maxMp, s.active, s.highlighted, *s.equipment,
                      CharacterLook::Of(&s));
  };
  EXPECT_EQ(fields(slots[0]), fields(Slot(1)));
  EXPECT_EQ(slots[1].slot, 1);
  ExpectRefusals([](ByteSpan packet) { Listed({packet.begin(), packet.end()}); },
                 {{CharacterList(std::vector(8, Slot(1))), "Wire count exceeds limit"},
                  {CharacterList(std::vector{Slot(0)}), "Character identity"},
                  {CharacterList(std::vector{stranger}), "Character identity"}});
}

TEST(ActorInfo, StatusUpdatesSetTheirAttributes) {
  using enum StatusAttribute;
  WorldState world = PopulatedWorld();
  // Hp takes a one-byte key and eight bytes of value, the other three a key and four bytes, 35
  // bytes in all. 6,000,000,000 does not fit 32 bits. Attribute 13 is passed over, but its bytes
  // must be consumed for the next ones to be read. New experience drops the old fraction, and
  // Changed runs once for the whole packet.
  const Bytes packet =
      StatusUpdate(Me, {{Hp, 6'000'000'000}, {StatusAttribute{13}, 1}, {Experience, 8}, {MagicAttackSpeed, 9}});
  EXPECT_EQ(packet.size(), 11 + 9 + 3 * 5);
  E expected = *world.Player();
  expected.hp = 6e9;
  expected.characterStats.experience = 8;
  expected.characterStats.experienceFraction.reset();
  expected.characterStats.magicAttackSpeed = expected.magicAttackSpeed = 9;
  expected.characterStats.Changed();
  world.Apply(packet, 1);
  EXPECT_TRUE(*world.Player() == expected);
  ExpectRefusals([&](ByteSpan p) { world.Apply(p, 1); },
                 {{With<Byte>(packet, 10, 5), "Invalid StatusUpdate header"}, {Shorter(packet), "Truncated packet"}});
}

TEST(NpcSpeedTable, ARowForANameGoesBeforeTheTemplatesOwn) {
  // A fourth column binds a row to one exact name, case included: "столб" misses and gets the
  // template's own 120 and 48. Template 7 has just a named row, so a lookup without a name finds
  // nothing. Zero speeds are a valid answer, unlike nullopt, and 301 is too high.
  const NpcSpeedTable table("# speeds\n9\t1\t2\n5\t120\t48\r\n5\t0\t0\tСтолб\n7\t1\t50\tЧасовой\n");
  EXPECT_EQ(table.TryGet(5, "Столб"), (NpcSpeeds{0, 0}));
  EXPECT_EQ(table.TryGet(5, "столб"), (NpcSpeeds{120, 48}));
  EXPECT_EQ(table.TryGet(9, ""), (NpcSpeeds{1, 2}));
  EXPECT_EQ(table.TryGet(7, ""), std::nullopt);
  EXPECT_EQ(table.TryGet(10, ""), std::nullopt);
  EXPECT_THROW(NpcSpeedTable("5\t301\t1"), DataError);
}

TEST(NameplateColors, OutlawsAreRedAndAnEndingFlagBlinks) {
  E actor = Player(Other);
  actor.relationKnown = true;
  // Bad reputation goes before the flag. Flag 1 is lit steadily, while flag 2 is lit at 7.4 and
  // shows the actor's own colour from 7.5, half a second on and half off. Colours are in BGR
  // order, so 0x0000FF is red.
  for (const auto& [reputation, flag, now, color] : {std::tuple{-1, 1, 0.0, 0x0000FFu},
                                                     {0, 1, 0.5, 0xFF00FFu},
                                                     {0, 2, 7.4, 0xFF00FFu},
                                                     {0, 2, 7.5, 0x112233u},
                                                     {0, 0, 0.0, 0x112233u}}) {
    actor.reputation = reputation, actor.pvpFlag = flag;
    EXPECT_EQ(NameplateColors::ActorName(actor, now), color);
  }
  actor.isNpc = true, actor.reputation = -1, actor.nameColorKnown = false;
  EXPECT_EQ(NameplateColors::ActorName(actor, 0), 0xFFFFFF);
}

TEST(CharacterLook, NamesJobsOnlyForPartsThatTheBodyHas) {
  const auto jobs = [](CharacterLook look, const char* profile) {
    CharacterLook::PartModels parts;
    look.HairModels(profile, parts);
    std::string all;
    for (const auto& [key, job] : parts) all += key + "=" + job + " ";
    return all + look.FaceModel(profile).value_or("");
  };
  EXPECT_EQ(jobs({6, 3, 2}, "felf"), "ha=look-felf-h6c3a hb=look-felf-h6c3b look-felf-f2");
  EXPECT_EQ(jobs({0, 1, 3}, "m"), "ha=look-m-h0c1a hb=look-m-h0c1b ");
  // The ranges depend on the profile: style 6 is fine for felf above, yet 5 gives nothing for
  // morc. A colour outside the range, 4 or -1, also drops the hair.
  for (const CharacterLook look : {CharacterLook{}, {5, 0, 0}, {1, 4, 0}, {1, -1, 0}})
    EXPECT_EQ(jobs(look, "morc"), "");
  EXPECT_EQ(jobs({1, 1, 1}, "") + jobs({1, 1, 1}, "x"), "");
  EXPECT_EQ((CharacterLook{1, 2, 3}.ToString()), "h1c2f3");
}

}  // namespace
}  // namespace orvessa
