/*
 * Decodes the list of characters in the lobby into slots, in wire order. The records follow each
 * other without a size of their own, so ReadSlot has to consume each one completely, skipped bytes
 * included, or the next would start at the wrong place. One bad record throws, and then no list is
 * returned at all.
 */
#include "state/packet_checks.h"
#include "state/world/world_state.h"

namespace orvessa {

namespace {

constexpr int MaximumSlots = 7, NameLength = 64;
constexpr int LobbyHeaderSize = 12;  // read by the lobby's store

CharacterSlot ReadSlot(WireReader& reader, int index) {
  CharacterSlot slot;
  // The slot number is not sent; it is the position in the list, from 0.
  slot.slot = index;
  slot.name = reader.S(NameLength);
  slot.objectId = reader.D();
  reader.S(NameLength);  // the account
  reader.Skip(12);
  slot.sex = reader.D();
  slot.race = reader.D();
  slot.baseClassId = reader.D();
  reader.Skip(4);
  slot.position = WorldPosition::Read(reader);
  slot.hp = reader.F();
  slot.mp = reader.F();
  reader.Skip(24);
  slot.level = reader.D();
  reader.Skip(48);
  slot.equipment = std::make_shared<const EquipmentAppearance>(EquipmentAppearance::Selection(reader));
  reader.Skip(10);
  slot.hairStyle = reader.D();
  slot.hairColor = reader.D();
  slot.face = reader.D();
  slot.maxHp = reader.F();
  slot.maxMp = reader.F();
  slot.deleteSeconds = reader.D();
  slot.classId = reader.D();
  slot.highlighted = reader.D() != 0;
  reader.Skip(1 + 60);
  slot.active = reader.D() != 0;
  reader.Skip(60);
  // The checks wait until the whole record is read and cover only the identity; points, level and
  // looks are taken as sent.
  Demand(slot.objectId >= 1 && Between(slot.sex, 0, 1) && IsLobbyRace(slot.race), "Character identity");
  return slot;
}

}  // namespace

std::vector<CharacterSlot> WorldState::Characters(WireReader& reader) {
  const int count = reader.Count(MaximumSlots);
  reader.Skip(LobbyHeaderSize);
  std::vector<CharacterSlot> slots;
  for (int index = 0; index < count; ++index) slots.push_back(ReadSlot(reader, index));
  reader.End();
  return slots;
}

}  // namespace orvessa
