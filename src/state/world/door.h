#pragma once

#include <cstdint>
#include <optional>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

struct WorldEntity;

// The additional state of an actor that is a door or a static object.
struct DoorState {
  static constexpr std::int32_t StaticType = 0, DoorType = 1;

  std::int32_t permanentId = 0;  // fixed on the server, unlike the object id
  std::int32_t meshIndex = 1, damageGrade = 0, type = DoorType;
  bool hasState = false, closed = false;
  bool targetable = true, enemy = false, showHp = false;
  double stateChangedAt = 0;  // time when it last opened or closed
  std::int64_t stateRevision = 0;

  bool IsStatic() const { return type == StaticType; }
  bool operator==(const DoorState&) const = default;
};

// Any of the three packets about a door: one has all its data, one its state, one only its permanent id.
struct DoorPacket {
  std::int32_t objectId = 0, permanentId = 0, type = DoorState::DoorType, meshIndex = 1;
  std::int32_t hp = 0, maxHp = 0, damageGrade = 0;
  bool snapshot = false, hasState = false, targetable = true, closed = false, enemy = false, showHp = false;

  // Returns nothing for another packet.
  static std::optional<DoorPacket> TryRead(ByteSpan packet);
  void Apply(WorldEntity& entity, double now) const;
  bool IsDoor() const { return type == DoorState::DoorType; }
};

// The server's question whether to open or close a gate.
struct DoorConfirmation {
  std::int32_t messageId = 0, requesterId = 0, timeMilliseconds = 0;

  // Returns nothing for another packet or another question.
  static std::optional<DoorConfirmation> TryRead(ByteSpan packet);
  Bytes Answer(bool accept) const;

  bool operator==(const DoorConfirmation&) const = default;
};

}  // namespace orvessa
