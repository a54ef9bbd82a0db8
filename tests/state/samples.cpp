/*
 * Builds the records, the populated world and the checking helpers that the state tests share.
 * Creature gives players and NPCs a common base, and running counters fill the long lists of
 * numbers with distinct values. PopulatedWorld turns such records into packets and applies them,
 * so a test starts from state that went through the real decoding. The refusal helpers turn
 * exceptions into strings that can be compared.
 */
#include "samples.h"

#include "protocol/deployment.h"

namespace orvessa::samples {

namespace {

Snapshot<EquipmentAppearance> Outfit() {
  // Both start as zeros, so slots not listed below stay empty. Slot 7 gets 1007 and 2007, while
  // slot 6 gets only 1006 and shows what happens without a visual id.
  EquipmentAppearance::Ids display{}, visual{};
  for (const int slot : {0, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}) display[slot] = 1000 + slot;
  for (const int slot : {7, 9, 14, 16}) visual[slot] = 2000 + slot;
  return std::make_shared<const EquipmentAppearance>(display, visual);
}

WorldEntity Creature(std::int32_t id) {
  WorldEntity e(id);
  e.title = "Страж";
  // The negative coordinate reveals a reader that loses the sign.
  e.position = {10, -20, 30};
  e.heading = 4000;
  e.hp = 501, e.maxHp = 902, e.mp = 303, e.maxMp = 704;
  e.physicalAttackSpeed = 500, e.magicAttackSpeed = 333;
  // Both multipliers are exact in binary, so they compare equal after passing through a float or a
  // double.
  e.moveMultiplier = 1.25, e.attackMultiplier = 1.5;
  e.weaponEnchant = 7;
  return e;
}

}  // namespace

WorldEntity Player(std::int32_t id) {
  WorldEntity e = Creature(id);
  // The emoji lies outside the basic plane and takes two UTF-16 units, so counting characters
  // instead of units would break the name.
  e.name = "Аэлин😀";
  e.race = 4, e.sex = 1, e.classId = 53, e.level = 40;
  e.hairStyle = 5, e.hairColor = 3, e.face = 2;
  e.cp = 105, e.maxCp = 206;
  e.runSpeed = 140, e.walkSpeed = 80, e.swimRunSpeed = 55, e.swimWalkSpeed = 45;
  e.collisionRadius = 9, e.collisionHeight = 23.5;
  e.reputation = 77, e.pvpFlag = 1, e.hero = true;
  e.weaponVariation1 = 11, e.weaponVariation2 = 12;
  e.equipment = Outfit();
  e.ObserveClan(61, 62, 63, 64);
  e.ObserveClanAuthority(61, -1, 0x30, false);
  e.ObserveNameColors(0x112233, 0x445566);
  CharacterStatsState& s = e.characterStats;
  // One counter runs through the three loops below, so their values never repeat: 1 to 19, then
  // -20 to -31, then 5'000'000'032 to 5'000'000'035. Inserting a stat shifts all the values after
  // it.
  int next = 0;
  for (auto* stat :
       {&s.strength, &s.dexterity, &s.constitution, &s.intelligence, &s.wit, &s.mentality, &s.physicalDefense,
        &s.magicDefense, &s.evasion, &s.accuracy, &s.physicalCritical, &s.magicCritical, &s.pkKills, &s.pvpKills,
        &s.recommendations, &s.recommendationsLeft, &s.fame, &s.attackElement, &s.elementAttack}) {
    *stat = ++next;
  }
  for (auto* stat :
       {&s.strengthBonus, &s.dexterityBonus, &s.constitutionBonus, &s.intelligenceBonus, &s.witBonus, &s.mentalityBonus,
        &s.fireDefense, &s.waterDefense, &s.windDefense, &s.earthDefense, &s.holyDefense, &s.darkDefense}) {
    *stat = -++next;
  }
  // These values exceed 32 bits, so a reader that narrows them is caught.
  for (auto* stat : {&s.physicalAttack, &s.magicAttack, &s.experience, &s.skillPoints}) *stat = 5'000'000'000 + ++next;
  s.experienceFraction = 0.375;
  return e;
}

// Sets no level or movement speed; a test that needs them must supply its own.
WorldEntity Npc(std::int32_t id) {
  WorldEntity e = Creature(id);
  e.name = "Волк";
  e.templateId = 20001;
  e.isNpc = e.attackable = true;
  e.npcEquipment = std::make_shared<const NpcEquipmentAppearance>(21, 22, 23, true);
  e.npcPledgeId = 31, e.npcLargeCrestId = 32;
  return e;
}

PetInfo Pet(std::int32_t id, std::int32_t kind) {
  PetInfo p{.summonType = kind, .objectId = id, .templateId = 12077, .position = {1, 2, 3}, .title = "Верный"};
  // The first list receives 11 to 31 and the second 32 to 39, so hp is 36 and maxHp 37. Tests
  // compare whole records, but the order of the fields still decides each number.
  int next = 10;
  for (auto* field : {&p.heading,          &p.level,         &p.currentFed,     &p.maximumFed,
                      &p.currentLoad,      &p.maximumLoad,   &p.physicalAttack, &p.physicalDefense,
                      &p.magicAttack,      &p.magicDefense,  &p.accuracy,       &p.evasion,
                      &p.physicalCritical, &p.magicCritical, &p.moveSpeed,      &p.physicalAttackSpeed,
                      &p.magicAttackSpeed, &p.runSpeed,      &p.walkSpeed,      &p.soulShotsPerHit,
                      &p.spiritShotsPerHit}) {
    *field = ++next;
  }
  for (auto* field :
       {&p.sp, &p.experience, &p.levelExperience, &p.nextLevelExperience, &p.hp, &p.maxHp, &p.mp, &p.maxMp}) {
    *field = ++next;
  }
  p.moveMultiplier = 1.1, p.attackMultiplier = 1.2;
  p.inCombat = true;
  return p;
}

InventoryItem Item(std::int32_t objectId, std::int64_t count) {
  // The long constant has the top bit of 64 set as well as a low one, so both a narrowed and a
  // sign-confused reading show. Only the object id and count vary between items.
  return {objectId, 57, count, 2, 4, 5, false, 0x8000'0000'0000'0080, 6, -1, 9000};
}

CharacterSlot Slot(std::int32_t objectId) {
  return {0,       objectId,      1,   4,   56,  53,  40,   600,  5,       3, 2,
          "Аэлин", {10, -20, 30}, 501, 303, 902, 704, true, true, Outfit()};
}

CinemaFrame Broadcast() {
  // The host comes from the current deployment, so the address follows the configuration the tests
  // run with.
  const std::string url = "https://" + Deployment::Current().publicWebHost + "/tv/one.mp4?x=1";
  return {"0f8fad5b-d9cb-469f-a165-70867728950E", "one_1.a-b", url, "playing", 7, 10000, 12000, 800};
}

WeatherTimeline Forecast() {
  // The times are too large for a signed 32-bit integer. The second entry starts 30 after the
  // first, matching the first entry's 30, and leaves its other fields at their defaults.
  return {3,
          9,
          1'700'000'000'000,
          0.25f,
          0.5f,
          5.0f,
          2,
          {{{3'000'000'000, 30, WeatherKind::Blizzard, 1, 0.75f, 1439, 60}, {3'000'000'030, 5}}}};
}

WorldState PopulatedWorld(Clock& clock) {
  WorldState world(clock);
  for (const Bytes& packet :
       {packets::UserInfo(Player(Me)), packets::CharInfo(Player(Other)), packets::NpcInfo(Npc(Wolf))}) {
    // EXPECT is required here, because ASSERT cannot be used in a function that returns a value.
    EXPECT_TRUE(world.Apply(packet, 0));
  }
  return world;
}

Bytes Longer(Bytes packet) {
  packet.push_back(0);
  return packet;
}

Bytes Shorter(Bytes packet, int by) {
  // `by` must not exceed the packet's size, or the unsigned subtraction wraps to a huge length.
  packet.resize(packet.size() - by);
  return packet;
}

void ExpectRefusals(const std::function<void(ByteSpan)>& apply, const std::vector<Refusal>& cases) {
  for (const auto& [packet, message] : cases) {
    // The exception type is compared along with the text: "?Pet unsupported component" expects
    // "UnsupportedPacketError: Pet unsupported component". All packets go to the same target in
    // order, so a case may depend on state left by earlier ones.
    const std::string expected =
        message[0] == '?' ? "UnsupportedPacketError: " + message.substr(1) : "DataError: " + message;
    EXPECT_EQ(support::Thrown([&] { apply(packet); }), expected) << Hex(packet).substr(0, 80);
  }
}

std::string ParameterOf(const std::function<void()>& step) {
  try {
    // An exception other than ArgumentError is not caught here and fails the calling test.
    step();
  } catch (const ArgumentError& error) {
    return error.parameter;
  }
  return "(nothing thrown)";
}

}  // namespace orvessa::samples
