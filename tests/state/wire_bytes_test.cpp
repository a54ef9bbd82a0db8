// The other tests feed the stores with what the sandbox writes, and both sides share their constants: a wrong number
// would pass them all. Here every kind of packet stands once as the game server sends it.
#include "samples.h"
#include "sandbox/packets/handshake_packets.h"
#include "state/combat/combat_opcodes.h"
#include "state/combat/combat_presentation.h"
#include "state/combat/combat_store.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/lobby/character_lobby.h"
#include "state/lobby/character_lobby_requests.h"
#include "state/lobby/lobby_opcodes.h"
#include "state/messages/message_opcodes.h"
#include "state/messages/npc_dialogue.h"
#include "state/packet_checks.h"
#include "state/world/compass_zone.h"
#include "state/world/world_opcodes.h"
#include "support/hex.h"

namespace orvessa {
namespace {

using namespace samples;
using namespace packets;
using support::FromHex;
using support::Wire;

// All six coordinates differ, so a swapped axis or a swapped start and destination changes the
// bytes. The -1 shows that coordinates are signed: it is written as ffffffff.
constexpr WorldPosition A{1, 2, -1}, B{4, 5, 6};
const std::string AtA = " 01000000 02000000 ffffffff ", AtB = " 04000000 05000000 06000000 ";
// Object ids as four little-endian bytes; they have to equal the ids used by the samples. For
// example, 300 is 0x12c and so becomes 2c 01 00 00. The hundreds from 100 to 600 keep the six
// objects apart in the hex.
const std::string MyId = " 64000000 ", OtherId = " c8000000 ", WolfId = " 2c010000 ", PetId = " 90010000 ",
                  ShipId = " f4010000 ", GateId = " 58020000 ";

// Repeats the text as it stands, so the piece has to hold whole bytes. A count of zero or less
// gives an empty string.
std::string Times(int count, std::string_view hex) {
  std::string all;
  while (count-- > 0) all += hex;
  return all;
}
// Counts bytes, not digits: Zeros(12) is 24 hex digits, the room of three four-byte numbers.
std::string Zeros(int bytes) { return Times(bytes, "00"); }

// One packet in two forms: the bytes from the sandbox's writer, and the same bytes spelled by
// hand. In the hand-written form, spaces group the fields and quotes hold text.
struct Pinned {
  Bytes written;
  std::string hex;
};

// Checks that the sandbox writes exactly these bytes, and that the store takes them.
void ExpectPinned(const std::function<bool(ByteSpan)>& apply, const std::vector<Pinned>& cases) {
  // The cases run in order against whatever state the callback holds, so an earlier packet can
  // affect how a later one is taken. Their order is part of the test.
  for (const auto& [written, hex] : cases) {
    // A mismatch does not stop the loop, so the reading side is still checked for the same case.
    EXPECT_EQ(Hex(written), Wire(hex));
    // The store gets the hand-written bytes, not the sandbox's, so a mistake shared by writer and
    // reader cannot hide here. An exception is reported together with the hex that caused it, and
    // the next case still runs.
    EXPECT_NO_THROW(EXPECT_TRUE(apply(FromHex(hex)))) << hex;
  }
}

TEST(WireBytes, OfTheWorld) {
  using enum StatusAttribute;
  WorldState world = PopulatedWorld();
  WorldEntity enemy = Player(Other);
  // The value has bits above the lowest 32, so a field cut to four bytes would show. On the wire
  // it takes eight bytes, 01000000 02000000.
  enemy.relation = 0x200000001, enemy.attackable = true;
  // Different numbers make the fields easy to find in the three door packets. The permanent id 24
  // is 18000000: it stands before the object id in 9f, but after it in 4d and 4c.
  DoorPacket door{.objectId = Gate, .permanentId = 24, .hp = 5, .maxHp = 9, .closed = true};
  door.meshIndex = 2, door.damageGrade = 3;
  GroundItem lying{700, 57, 0, 3, 5};
  lying.stackable = true, lying.position = A;
  // The source id alone changes the packet. Without one the item is written as 05; with one it is
  // written as 16, the source comes first, and the stackable flag shrinks from four bytes to one.
  GroundItem dropped = lying;
  dropped.sourceId = Wolf;
  // All cases share one world, so the wolf is revived after its death and deleted last. In the
  // status update a count of 07 comes first, then each attribute's code and value; Hp and MaxHp
  // take eight bytes, while the level and the other values take four. A packet that begins with fe
  // carries a second opcode of two bytes. The package sign is put together field by field: D
  // writes a four-byte number and S a text.
  ExpectPinned(
      [&](ByteSpan packet) { return world.Apply(packet, 1); },
      {
          {MoveToLocation(Wolf, B, A), "2f" + WolfId + AtB + AtA},
          {MoveToTarget(Wolf, Me, 40, A, B), "72" + WolfId + MyId + "28000000" + AtA + AtB},
          {StopMove(Wolf, A, 7), "47" + WolfId + AtA + "07000000"},
          {ValidateLocation(Me, A, 7), "79" + MyId + AtA + "07000000 01"},
          {StartRotation(Me, 7, 1, 4), "7a" + MyId + "07000000 01000000 04000000"},
          {StopRotation(Me, 7, 4), "61" + MyId + "07000000 04000000 00000000"},
          {RotationEnd(Me, 7), "fe c300" + MyId + "07000000"},
          {FlyToLocation(Other, B, A, 1), "d4" + OtherId + AtB + AtA + "01000000" + Zeros(12)},
          {Teleport(Me, A, 7), "22" + MyId + AtA + "00000000 07000000 00000000"},

          {VehicleInfo(Ship, A, 7), "60" + ShipId + AtA + "07000000"},
          {VehiclePosition(Ship, A, 7), "5b" + ShipId + AtA + "07000000"},
          {VehicleDeparture(Ship, 9, 8, B), "6c" + ShipId + "09000000 08000000" + AtB},
          {VehicleRunState(Ship, 2), "c0" + ShipId + "02000000"},
          {GetOnVehicle(Me, Ship, A), "6e" + MyId + ShipId + AtA},
          {MoveOnDeck(Me, Ship, B, A), "7e" + MyId + ShipId + AtB + AtA},
          {StopOnDeck(Me, Ship, A, 7), "7f" + MyId + ShipId + AtA + "07000000"},
          {PositionOnDeck(Me, Ship, A, 7), "80" + MyId + ShipId + AtA + "07000000"},
          {GetOffVehicle(Me, Ship, B), "6f" + MyId + ShipId + AtB},

          {StatusUpdate(Me, {{Level, 41}, {Hp, 5}, {MaxHp, 6}, {Mp, 7}, {MaxMp, 8}, {Cp, 9}, {MaxCp, 10}}),
           "18" + MyId +
               "00000000 00 07  01 29000000  09 0500000000000000  0a 0600000000000000  0b 07000000  0c 08000000"
               "20 09000000  21 0a000000"},
          {SocialAction(Me, 3), "27" + MyId + "03000000 00000000"},
          {MoveType(Me, true), "28" + MyId + "01000000 00000000"},
          {WaitType(Me, 1, A), "29" + MyId + "01000000" + AtA},
          {ChairSit(Me, 8), "ed" + MyId + "08000000"},
          {Title(Me, "Герой"), "cc" + MyId + "'Герой'"},
          {Relation(enemy), "ce 02" + OtherId + "01000000 02000000 01 4d000000 01"},
          {Ride(Other, 2, 1, A), "8c" + OtherId + "01000000 02000000 41420f00" + AtA},
          {Dice(Me, 9, 6, A), "da" + MyId + "09000000 06000000" + AtA},
          {Cubics(Me, {1, 2}, 3), "fe 5801" + MyId + "0200 0100 0200 03000000"},
          {InventoryWeight(Me, 5, 10), "fe 6701" + MyId + "05000000 0a000000"},
          {StoreSign({Other, false, false, "Продам"}), "a2" + OtherId + "'Продам'"},
          {StoreSign({Other, true, false, "Куплю"}), "bf" + OtherId + "'Куплю'"},
          {StoreSign({Other, false, true, "Кузня"}), "e1" + OtherId + "'Кузня'"},
          {Begin(WorldOpcode::PackageSign).D(Other).S("Оптом").Bytes(), "fe 8100" + OtherId + "'Оптом'"},

          {StaticObject(door),
           "9f 18000000" + GateId + "01000000 01000000 02000000 01000000 00000000 05000000 09000000 00000000 03000000"},
          {DoorStatus(door), "4d" + GateId + "01000000 03000000 00000000 18000000 05000000 09000000"},
          {DoorBinding(Gate, 24), "4c" + GateId + "18000000"},

          {ItemOnGround(lying), "05 bc020000 39000000" + AtA + "01000000 0500000000000000 00000000 03 00 00 00"},
          {ItemOnGround(dropped),
           "16" + WolfId + "bc020000 39000000" + AtA + "01 0500000000000000 00000000 00 00000000 03 00 00 00"},
          {PickUp(Me, 700, A), "17" + MyId + "bc020000" + AtA},
          {Confirmation({35, {{SystemMessageArgument::Item, 57}}}, 9, Other),
           "f3 23000000 01000000 03000000 39000000 09000000" + OtherId},
          {Die({Wolf, 7, true}), "00" + WolfId + "0700000000000000 01000000 00000000 00" + Zeros(28)},
          {Revive(Wolf), "01" + WolfId},
          {DeleteObject(Wolf), "08" + WolfId + "00"},
      });
}

// The records of samples.cpp.
TEST(WireBytes, OfWholeActors) {
  // Name and title here start with a count of UTF-16 units instead of being quoted. The name has
  // six visible characters but a count of 7, because the emoji takes two units, 3dd8 and 00de. The
  // multipliers 1.25 and 1.5 are doubles in this constant, while npcHead holds the same two values
  // as four-byte floats, 0000a03f and 0000c03f.
  const std::string name = " 0700 1004 4d04 3b04 3804 3d04 3dd8 00de ", title = " 0500 2104 4204 4004 3004 3604 ",
                    place = " 0a000000 ecffffff 1e000000 ", multipliers = " 000000000000f43f 000000000000f83f ",
                    npcHead = " 00 01 00000000 00000000 'Страж' 0000 61900f00" + place +
                              "a00f0000 f4010000 4d010000 0000a03f 0000c03f 15000000 16000000 17000000 01 01",
                    npcHealth = " 00000000 f501000000000000 2f010000 8603000000000000 c0020000 ",
                    npcClan = " 1f000000 00000000 20000000 00000000 00000000 ";
  // The two records share their three long parts but not the layout around them. 2800 announces 40
  // flag bits, which fill the next five bytes; the flags differ between the two, and so do the
  // single bytes around the health part and the name.
  const std::string npc = "00 2800 15c2c0f210" + npcHead + "00 07000000 00000000" + npcHealth + "'Волк'" + npcClan +
                          "00 01",
                    summon = "00 2800 15c340fa10" + npcHead + "00 00 00000000" + npcHealth + "00 'Волк' 00" + npcClan +
                             "00 01";
  WorldEntity pet = Npc(Wolf);
  // Only the kind changes: the pet's record keeps the summon's bytes but goes out under fe 5f01
  // instead of 8b.
  pet.summonType = orvessa::PetInfo::PetKind;
  // UserInfo names its groups in a mask of 1e00, or 30, bits, with group 0 in the highest bit of
  // the first byte. Groups 16, 17, 19 and 20 give 80+40+10+08 = d8 in the third byte. A block's
  // leading length counts itself: the one with the place is 2+12+4 = 18 bytes, hence 1200. The
  // same number can have several widths: 501 is a double in CharacterSelected, four bytes in
  // UserInfo and eight in NpcInfo.
  const std::vector<Pinned> cases{
      {CharacterSelected(Player(Me), 700),
       "0b 'Аэлин😀'" + MyId + "'Страж' 00000000 3d000000 00000000 01000000 04000000 35000000 01000000" + place +
           "0000000000507f40 0000000000f07240 23f2052a01000000 22f2052a01000000 28000000 4d000000 0d000000"
           "bc020000 00000000 35000000" +
           Zeros(84)},
      {UserInfo(Player(Me), {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 19, 20, 26, 27, 28, 29}),
       "32" + MyId + "00000000 1e00 ffffd83c  00000000" + "2500" + name +
           "00 04 01 00000000 35000000 28000000 00000000"
           "1200 0100 0200 0300 0400 0500 0600 00000000"
           "0e00 86030000 c0020000 ce000000"
           "2700 f5010000 2f010000 69000000 23f2052a01000000 22f2052a01000000 000000000000d83f 00"
           "0700 07 00000000"
           "1300 05000000 03000000 02000000 0000000000"
           "0600 00 00 0000"
           "4c00 0000 20f2052a01000000 f4010000 07000000 09000000 0a000000 0b000000 21f2052a01000000 4d010000"
           "     00000000 00000000 08000000 00000000 0c000000" +
           Zeros(12) +
           "0e00 e6ff e5ff e4ff e3ff e2ff e1ff"
           "1200" +
           place +
           "00000000"
           "1200 8c00 5000 3700 2d00" +
           Zeros(8) + "1200" + multipliers +
           "1200 0000000000002240 0000000000803740"
           "0500 12 1300"
           "2a00" +
           title +
           "ffff 3d000000 00000000 3e000000 30000000 00 3f000000 40000000 00"
           "2200 01 4d000000 00 01 00 0d000000 0e000000 1000 0f00" +
           Zeros(12) + "1300 00000000 00 11000000" + Zeros(8) +
           "0400 00 01"
           "0a00 33221100 66554400"
           "1200 ecff ebff eaff e9ff e8ff e7ff 00000000"
           "0000 0000 00"},
      {CharInfo(Player(Other)),
       "fe 5502 a701" + OtherId +
           "0400 01 35000000"
           "3200 e8030000 ee030000 ef030000 f0030000 f1030000 f2030000 f3030000 f4030000 f5030000 f6030000 f7030000"
           "     f8030000"
           "0e00 0b000000 0c000000 00000000" +
           Times(5, "0e00" + Zeros(12)) +
           "00"
           "2a00 d7070000 00000000 de070000 d9070000 00000000 00000000 00000000 00000000 e0070000 00000000"
           "01 4d000000 4d010000 f4010000 8c000000 50000000 37000000 2d000000" +
           Zeros(16) + "0000a03f 0000c03f 00001041 0000bc41 05000000 03000000 02000000" + title +
           "3d000000 3e000000 3f000000 40000000 01 01 00 00 00 00000000 00 00 0000 00000000"
           "35000000 00000000 07 000000 00 00000000 00 02 00" +
           Zeros(12) +
           "33221100 a00f0000 00 0000 66554400 00 00000000 00000000 00000000 00"
           "69000000 f5010000 86030000 2f010000 c0020000 00 00000000 00"
           "01 00 00000000 00000000 00000000 0000 35000000 00000000 00000000 2e00 0000" +
           place + "00000000" + name + "00 00 00000000 00000000"},
      {NpcInfo(Npc(Wolf)), "0c" + WolfId + npc},
      {SummonInfo(Npc(Wolf)), "8b" + WolfId + summon},
      {SummonInfo(pet), "fe 5f01" + WolfId + summon},
      {ServerObjectInfo(Npc(Wolf)), "92" + WolfId + "61900f00 'Волк' 01000000" + place + "a00f0000" + multipliers +
                                        Zeros(16) + "f5010000 86030000 00000000 00000000"},
  };
  // This world starts empty, unlike PopulatedWorld, so the actors come from the packets
  // themselves. CharacterSelected stands first and sets the player.
  WorldState world;
  ExpectPinned(
      [&](ByteSpan packet) {
        // This opcode belongs to the lobby, so it does not go through world.Apply. Its body is
        // read here and handed to Selected.
        if (packet[0] != LobbyOpcode::CharacterSelected) return world.Apply(packet, 1);
        WireReader reader = BodyOf(packet);
        world.Selected(reader);
        // The result of Selected is not used; the player id now held by the world shows that the
        // body was read from the right place.
        return world.PlayerId() == Me;
      },
      cases);
}

// samples::Item(9)
const std::string ItemNine =
    " 0000 09000000 39000000 02 0100000000000000 04 05 0000 8000000000000080 0600 ffffffff 00 28230000 01 0000 ";

TEST(WireBytes, OfTheCompanion) {
  WorldState world = PopulatedWorld();
  // These runs of numbers appear both in the full record b2 and in the status b6, so they are
  // spelled once. Food values take four bytes each, the three experience values eight.
  const std::string place = " 01000000 02000000 03000000 ",
                    food = " 0d000000 0e000000 24000000 25000000 26000000 27000000 ",
                    experience = " 2100000000000000 2200000000000000 2300000000000000 ";
  // Only reading is checked for this packet: the store takes the hand-written bytes and the result
  // is compared with the whole sample pet. The assertion stops the test on failure, because the
  // next step dereferences the pet's info.
  ASSERT_TRUE(world.Apply(
      FromHex("b2 02" + PetId + "6d710f00" + place + "0b000000 00000000 00000000 1c00 1d00" + Zeros(12) +
              "9a9999999999f13f 333333333333f33f" + Zeros(16 + 12) + "00 ffffffff '' ffffffff 'Верный' 00 00000000" +
              food + "2000000000000000 0c00" + experience +
              "0f000000 10000000 11000000 12000000 15000000 16000000 17000000 13000000 14000000 00000000 00000000"
              "18000000 19000000 1a000000 1b000000 00 00 1e 1f" +
              Zeros(12) + "0e 00000000 00000000 ffffffff"),
      1));
  EXPECT_TRUE(*world.pet.Info() == Pet());
  // The pet read above stays in the world for these packets, so the one that removes it has to
  // come last. In the inventory update, the change Removed is written as 0300.
  ExpectPinned(
      [&](ByteSpan packet) { return world.Apply(packet, 1); },
      {
          {PetShow(Pet()), "b1 02000000" + PetId},
          {PetItemList({Item(9)}), "b3 0100" + ItemNine},
          {PetInventoryUpdate({{ItemChange::Removed, Item(9)}}), "b4 00 00000000 01000000 0300" + ItemNine},
          {PetStatus(Pet()), "b6 02000000" + PetId + place + "'Верный'" + food + "0c000000" + experience + "01000000"},
          {SummonTime(9, 5), "d1 09000000 05000000"},
          {PetRemoved(Pet()), "b7 02000000" + PetId},
      });
}

TEST(WireBytes, OfCombat) {
  WorldState world = PopulatedWorld();
  CombatStore combat(Me);
  CombatPresentation presentation;
  PlayerEffectsStore effects;
  PartyEffectsStore party;
  PlayerConditionsStore conditions;
  // The three durations cover the three ways to write one. 60 fits into two bytes as 3c00, and -1
  // is ffff. 40000 is too large for a signed 16-bit number, so the field holds ff7f, which is
  // 32767, and the real value follows in four bytes as 409c0000. The short buff at the end has a
  // four-byte duration from the start.
  const EffectList buffs{{1204, 2, 1, 3, 60}, {9, 1, 0, 4, -1}, {8, 1, 0, 5, 40000}};
  const std::string buffRecords =
      " b4040000 0200 0100 03000000 3c00  09000000 0100 0000 04000000 ffff  08000000 0100 0000 05000000 ff7f 409c0000";
  // An attack puts its first hit next to the attacker; the count after the position covers only
  // the remaining hits. Two hits, on the wolf and on the other player, therefore give 0100, not
  // 0200. The target level -2 is two bytes, feff. H in the hand-built visuals packet writes two
  // bytes, so H(1) is 0100.
  ExpectPinned(
      [&](ByteSpan p) {
        // The stores are asked in turn and the first that takes the packet ends the chain, so the
        // presentation sees only what the four before it have refused. The test does not tell
        // which one took a packet.
        return combat.Apply(p) || effects.Apply(p, 0) || party.Apply(p, 0) || conditions.Apply(p) ||
               presentation.Observe(world, &combat, p, 1, 0);
      },
      {
          {TargetSelected(Me, Wolf, A), "23" + MyId + WolfId + AtA + "00000000"},
          {TargetRemoved(Me, A), "24" + MyId + AtA + "00000000"},
          {OwnTarget(Wolf, -2, true), "b9 01000000" + WolfId + "feff 00000000 01"},
          {ActionFailed(1), "1f 01000000"},
          {AttackStance(Me, true), "25" + MyId},
          {AttackStance(Me, false), "26" + MyId},
          {Attack({Me, A, B, {{Wolf, 10, 12, 3}, {Other, 9, 1, 2}}}),
           "33" + MyId + WolfId + "00000000 0a000000 0c000000 03000000" + AtA + "0100" + OtherId +
               "09000000 01000000 02000000" + AtB},
          {SkillUse({Me, Wolf, 9, 2, 4000, -1, 6000, A, B}), "48 00000000" + MyId + WolfId +
                                                                 "09000000 02000000 a00f0000 ffffffff 70170000" + AtA +
                                                                 "0000 0000" + AtB + "00000000 00000000 ffffffff"},
          {SkillLaunch({Me, 9, 3, {Wolf, Me}}), "54 00000000" + MyId + "09000000 03000000 02000000" + WolfId + MyId},
          {SkillCancel(Me), "49" + MyId},
          {Gauge({Me, CombatGauge::Breath, 5, 9}), "6b" + MyId + "02000000 05000000 09000000"},
          {AbnormalVisuals(Wolf, {21}), "fe 5901" + WolfId + "00000000 01000000 1500"},
          {Begin(CombatOpcode::AbnormalVisuals).D(Me).D(0).H(1).H(5).Bytes(), "4b" + MyId + "00000000 0100 0500"},
          {PlayerEffects(buffs), "85 0300" + buffRecords},
          {PartyEffects(1, Other, buffs), "f4 01000000" + OtherId + "03000000" + buffRecords},
          {ShortBuff(buffs[0]), "fa b4040000 0200 0100 3c000000"},
          {Conditions(2, true, 3, true), "f9 00 02000000 01 03 00 00 01"},
      });
}

TEST(WireBytes, OfItemsAndSkills) {
  InventorySkillsStore inventory;
  AutomationStore automation;
  // List and registration share this record. The list puts a count before it, while the
  // registration adds eight zero bytes after it.
  const KnownShortcut skill{ShortcutKind::Skill, 7, 9, false, true, 2};
  // The order on the wire is not that of the fields: the 2 given second is written after the three
  // texts. In the command, 1, 4 and 5 take one byte each, but 3 takes four.
  const GameMacro macro{1, 2, "Бой", "", "Б", {{1, 4, 3, 5, "a"}}};
  // Equipment is written for all 60 slots, 3c00, and the mask has 60 bits set: fifteen f digits
  // and a 0. Each slot record is 1a00, or 26 bytes, counting its own length. The item sits in slot
  // 1, so one empty record stands before it and 58 after it, which makes 60 again.
  ExpectPinned(
      [&](ByteSpan packet) { return inventory.Apply(packet) || automation.Apply(packet); },
      {
          {ItemListStart(2), "11 01 00000000 02000000 0000"},
          {ItemList({Item(9)}), "11 02 01000000 01000000" + ItemNine + "0000"},
          {QuestItemList({Item(9)}), "fe c800 02 01000000 01000000" + ItemNine + "0000"},
          {InventoryUpdate({{ItemChange::Removed, Item(9)}}), "21 00 00000000 01000000 0300" + ItemNine},
          {Equipment(Me, {{1, 9, 57, 2, 3, 4, 5}}), "fe 5701" + MyId + "3c00 fffffffffffffff0 1a00" + Zeros(24) +
                                                        "1a00 09000000 39000000 02000000 03000000 04000000 05000000" +
                                                        Times(58, "1a00" + Zeros(24))},
          {Currency(1000, 3), "fe 3f01 e803000000000000 0300"},
          {InventoryLimits(1, 2, 3, 4), "fe 2f00 01000000 02000000" + Zeros(12) + "03000000 04000000" + Zeros(20)},
          {AutoShot(9, true, 2), "fe 0c00 09000000 01000000 02000000"},
          {ItemReuse({57, 1, 2, 3}), "fe 4b00 39000000 01000000 02000000 03000000"},
          {SkillList({{9, 2, 3, 4, true}}, 7), "5f 01000000 01000000 0200 0300 09000000 04000000 00 00 07000000"},
          {SkillCooldowns({{3, 2, 10, 5}}), "c7 01000000 03000000 02000000 0a000000 05000000"},
          {BasicActions({0, 5}), "fe 6000 02000000 00000000 05000000"},
          {ShortcutList({skill}), "45 01000000 02000000 07000000 00 09000000 0200 0000 00000000 00 01000000"},
          {ShortcutRegistered(skill), "44 02000000 07000000 00 09000000 0200 0000 00000000 00 01000000" + Zeros(8)},
          {ShortcutAutoUse(7, true), "fe 1902 0700 01"},
          {ShortcutDeleted(7), "46 07000000 00000000"},
          {MacroSaved(macro), "e8 01 01000000 01 01 01000000 'Бой' '' 'Б' 02000000 01 01 04 03000000 05 'a'"},
          {MacroDeleted(1), "e8 00 01000000 00 01"},
          {packets::AutoPlaySettings({16, true, false, 4, true, 70, 30, false, 2}),
           "fe 2002 1000 01 00 0400 01 46000000 1e000000 00 02"},
      });
}

TEST(WireBytes, OfMessagesAndSurroundings) {
  using Argument = SystemMessageArgument;
  ChatStore chat;
  // The wolf's line ends right after its text, while the player's goes on with details of the
  // speaker. There 40 takes one byte, 7 two bytes and 3 four bytes.
  ExpectPinned([&](ByteSpan packet) { return chat.Apply(packet) != nullptr; },
               {{Chat({.objectId = Wolf, .channel = 1, .name = "Волк", .text = "Р-р"}),
                 "4a" + WolfId + "01000000 'Волк' ffffffff 'Р-р' 00"},
                {Chat({Me, 2, 0, 1, 7, 3, 40, "Я", "Да", true}),
                 "4a" + MyId + "02000000 'Я' ffffffff 'Да' 00 28 00 01 01 0700 00 03000000"}});
  // Each argument is a type byte followed by a value whose form depends on the type: a text, a
  // number, an id, a skill with id and two short levels, or three coordinates. A reader that
  // mistakes one length loses all arguments after it. The confirmation packet in the world test
  // uses four bytes for the type instead.
  ExpectPinned([&](ByteSpan packet) { return chat.ApplySystem(packet) != nullptr; },
               {{packets::SystemMessage({35,
                                         {{.type = Argument::Text, .text = "a"},
                                          {.type = Argument::Number, .number = -1},
                                          {Argument::Npc, 5},
                                          {Argument::Item, 57},
                                          {Argument::Skill, 3, 2, 1},
                                          {.type = Argument::Position, .position = A}}}),
                 "62 2300 06 00 'a' 01 ffffffff 02 05000000 03 39000000 04 03000000 0200 0100 07" + AtA}});
  ExpectPinned([](ByteSpan packet) { return bool(ScreenMessage::Parse(packet)); },
               {{ScreenText({1, 2, 3, true, false, true, 9, "Осада"}),
                 "fe 3900 01000000 02000000 03000000 01000000 00000000" + Zeros(8) + "01000000 09000000" + Zeros(8) +
                     "'Осада'"}});
  // Decode returns the sound itself, not a success flag, so the name stands in as proof that it
  // was read.
  ExpectPinned(
      [](ByteSpan packet) { return orvessa::PlaySound::Decode(packet).name == "horn"; },
      {{packets::PlaySound({2, "horn", true, Wolf, A, 9}), "9e 02000000 'horn' 01000000" + WolfId + AtA + "09000000"}});
  // The frame travels inside a dialogue page, opcode 19 with object id zero, as lines of key and
  // value in an HTML comment. Fields left unset are still written, empty or as 0.
  ExpectPinned(
      [](ByteSpan packet) { return bool(orvessa::CinemaFrame::TryRead(packet)); },
      {{packets::CinemaFrame({.session = "0f8fad5b-d9cb-469f-a165-70867728950e", .status = "stopped", .revision = 7}),
        "19 00000000 '<html><body><!--DUNMARTV/1\nsession=0f8fad5b-d9cb-469f-a165-70867728950e\nrevision=7\n"
        "status=stopped\ntrack=\npositionMs=0\ndurationMs=0\nurl=\nvolume=0\n--></body></html>' 00000000 00000000 "
        "00"}});
  // The three kinds of page go to the same Decode. They begin alike, with the object and the text,
  // and differ in opcode and in what follows the text.
  ExpectPinned(
      [](ByteSpan packet) { return bool(NpcDialogue::Decode(packet)); },
      {{NpcPage(Wolf, "<p>a"), "19" + WolfId + "'<p>a' 00000000 00000000 00"},
       {Begin(MessageOpcode::QuestPage).D(Wolf).S("<p>a").D(2).Bytes(), "fe 8e00" + WolfId + "'<p>a' 02000000"},
       {Begin(MessageOpcode::PremiumPage).D(Wolf).S("<p>a").D(2).D(0).Bytes(),
        "fe 1a02" + WolfId + "'<p>a' 02000000 00000000"}});

  CompassZoneStore compass;
  WeatherTimeline weather;
  MoveRoute route;
  // Three readers try each packet in turn; the weather and route readers also get an object to
  // fill. In the forecast, both records begin with a number too large for a signed 32-bit field:
  // 3000000000, and 3000000030, which is later by the 30 (1e00) in the first record.
  ExpectPinned(
      [&](ByteSpan p) {
        return compass.Apply(p) || WeatherProtocol::TryRead(p, weather) || MoveRouteProtocol::TryRead(p, route);
      },
      {{CompassZone(CompassZoneStore::Peace), "fe 3300 0b000000"},
       {Route(B, {A}), "fe 110f 01" + AtB + "0100" + AtA},
       {Weather(Forecast()),
        "fe 100f 01 03000000 09000000 0068e5cf8b010000 0000803e 0000003f 0000a040 02"
        "005ed0b2 1e00 08 01 0000403f 9f05 3c00  1e5ed0b2 0500 00 00 00000000 0000 0000"}});
}

TEST(WireBytes, OfTheLobby) {
  CharacterLobby lobby;
  ExpectPinned([&](ByteSpan packet) { return lobby.Apply(packet); },
               {{CharacterList({}, 5, true), "09 00000000 05000000 01" + Zeros(7)},
                {Templates({}), "0d 00000000"},
                {CreationAccepted(), "0f 01000000"},
                {CreationRefused(2), "10 02000000"},
                {DeletionAccepted(), "1d"},
                {DeletionRefused(3), "1e 03000000"}});

  // The numbers show their own place: 1000 stands in place 0, five places are empty, and 1006 to
  // 1016 fill places 6 to 16. An item read one place too early or too late is therefore easy to
  // recognise.
  const std::string worn = "e8030000" + Zeros(5 * 4) +
                           "ee030000 ef030000 f0030000 f1030000 f2030000 f3030000 f4030000 f5030000 f6030000 f7030000"
                           "f8030000" +
                           Zeros(43 * 4) +
                           "d7070000 00000000 d9070000 00000000 00000000 00000000 de070000 00000000 e0070000";
  // Slots is dereferenced below, so a refused list has to stop the test here.
  ASSERT_TRUE(lobby.Apply(
      FromHex("09 01000000 07000000 00" + Zeros(7) + "'Аэлин'" + MyId + "''" + Zeros(12) +
              "01000000 04000000 35000000 00000000 0a000000 ecffffff 1e000000 0000000000507f40 0000000000f07240" +
              Zeros(24) + "28000000" + Zeros(48) + worn + Zeros(10) +
              "05000000 03000000 02000000 0000000000308c40 0000000000008640 58020000 38000000 01000000 00" + Zeros(60) +
              "01000000" + Zeros(60))));
  // Writing the slots again and comparing them with the sample's list shows that every field the
  // sandbox writes was read with the right value.
  EXPECT_EQ(Hex(CharacterList(*lobby.Slots())), Hex(CharacterList(std::vector{Slot(Me)})));

  std::string stats;
  // Each group of three numbers has a different one in the middle, 1 to 6, so the request below
  // shows where each stat ends up.
  for (const char* base : {"01", "02", "03", "04", "05", "06"}) stats += Concat("09000000", base, "000000 00000000");
  ASSERT_TRUE(lobby.Apply(FromHex("0d 01000000 04000000 35000000" + stats)));
  EXPECT_EQ(Hex(CharacterLobbyRequests::Templates()), "13");
  // The template supplies 4 and 53 (35000000) and the six stats, which the request sends in
  // another order than the template lists them: 4, 1, 3, 6, 2, 5. The arguments 5, 3 and 2 close
  // the packet in the order they were given, while the 1 goes between the template's two numbers.
  EXPECT_EQ(Hex(CharacterLobbyRequests::Create("Гимли", lobby.Templates()->front(), 1, 5, 3, 2)),
            Wire("0c 'Гимли' 04000000 01000000 35000000  04000000 01000000 03000000 06000000 02000000 05000000"
                 "05000000 03000000 02000000"));
}

}  // namespace
}  // namespace orvessa
