#pragma once

#include <cstdint>
#include <vector>

#include "protocol/wire_reader.h"

namespace orvessa {

struct WorldEntity;

// The attributes that are used. A server may send others too; those are ignored.
enum class StatusAttribute : std::uint8_t {
  Level = 1,
  Experience = 2,
  Strength = 3,
  Dexterity = 4,
  Constitution = 5,
  Intelligence = 6,
  Wit = 7,
  Mentality = 8,
  Hp = 9,
  MaxHp = 10,
  Mp = 11,
  MaxMp = 12,
  CurrentLoad = 14,
  MaximumLoad = 15,
  PhysicalAttack = 16,
  PhysicalAttackSpeed = 17,
  PhysicalDefense = 18,
  Evasion = 19,
  Accuracy = 20,
  PhysicalCritical = 21,
  MagicAttack = 22,
  MagicAttackSpeed = 23,
  MagicDefense = 24,
  PvpFlag = 25,
  Reputation = 26,
  Cp = 32,
  MaxCp = 33,
};

struct StatusEntry {
  StatusAttribute type{};
  std::int64_t value = 0;

  // Hp and MaxHp are sent as 64 bits, all other values as 32.
  bool IsWide() const { return type == StatusAttribute::Hp || type == StatusAttribute::MaxHp; }
};

// New values for any of one actor's attributes.
struct StatusUpdatePacket {
  std::int32_t objectId = 0;
  std::vector<StatusEntry> entries;

  // `reader` is expected right after the opcode.
  static StatusUpdatePacket Read(WireReader& reader);
  void Apply(WorldEntity& actor) const;
};

}  // namespace orvessa
