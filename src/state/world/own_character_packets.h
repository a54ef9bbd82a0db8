#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "state/world/component_mask.h"
#include "state/world/world_entity.h"

namespace orvessa {

// The packet about the own character, or about those groups of its values that have changed.
class UserInfoPacket {
 public:
  enum Component : int {
    Relation = 0,
    Identity = 1,
    Attributes = 2,
    MaximumPoints = 3,
    CurrentPoints = 4,
    Enchant = 5,
    Look = 6,
    Store = 7,
    CombatValues = 8,
    ElementDefense = 9,
    Position = 10,
    Speeds = 11,
    Multipliers = 12,
    Collision = 13,
    ElementAttack = 14,
    Clan = 15,
    Standing = 16,
    Fame = 17,
    MovementMode = 19,
    Colors = 20,
    AttributeBonuses = 26,
    FirstEmpty = 27,
    SecondEmpty = 28,
    Trailer = 29,
  };
  static constexpr int ComponentCount = 30;
  // Size of each component, including the two bytes of the size itself. 0: the size varies.
  static constexpr std::array<int, ComponentCount> BlockSizes{0, 0,  18, 14, 39, 7,  19, 6, 76, 14, 18, 18, 18, 18, 5,
                                                              0, 34, 19, 16, 4,  10, 17, 9, 34, 6,  28, 18, 0,  0,  0};

  static bool SupportedRace(std::int32_t race) { return (race >= 0 && race <= 6) || race == 30 || race == 31; }

  // `reader` is expected right after the opcode.
  static UserInfoPacket Read(WireReader& reader);
  void Apply(WorldEntity& actor) const;

  std::int32_t ObjectId() const { return values.objectId; }
  bool Has(int component) const { return mask.Has(component); }
  std::optional<std::int32_t> OperationType() const { return operationType; }

 private:
  void ReadComponent(int component, WireReader& reader);
  void ReadBody(int component, WireReader& body);

  ComponentMask mask;
  WorldEntity values;
  std::optional<std::int32_t> operationType;
};

// The server's confirmation of the chosen character.
class CharacterSelectedPacket {
 public:
  static constexpr int MinutesPerDay = 1440;
  static constexpr int ReservedTailSize = 84;

  // `reader` is expected right after the opcode.
  static CharacterSelectedPacket Read(WireReader& reader);
  void Apply(WorldEntity& actor) const;

  std::int32_t ObjectId() const { return values.objectId; }
  int GameMinute() const { return gameMinute; }  // minute of the day; -1 when the server sent an invalid one

 private:
  WorldEntity values;
  int gameMinute = -1;
};

}  // namespace orvessa
