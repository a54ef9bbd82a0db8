#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "state/world/world_opcodes.h"
#include "state/world/world_position.h"

namespace orvessa {

struct WorldEntity;

// Any of the five packets that move, stop or place an actor. Reading and applying one allocates nothing.
struct WorldMovement {
  static constexpr std::size_t LongestPacket = 37;

  int opcode = 0;
  std::int32_t objectId = 0;
  std::int32_t targetId = 0, distance = 0;  // the actor that it follows, and the distance that it keeps
  std::int32_t heading = 0, rotationSpeed = 0;
  WorldPosition origin, target;

  // Returns nothing for another packet.
  static std::optional<WorldMovement> TryRead(ByteSpan packet);
  void Apply(WorldEntity& actor) const;

  bool ChangesPosition() const { return opcode != WorldOpcode::StopRotation; }
  bool StartsMovement() const { return opcode == WorldOpcode::MoveToLocation || opcode == WorldOpcode::MoveToTarget; }
  bool EndsMovement() const { return opcode == WorldOpcode::MoveToLocation && origin == target; }
  // The point where the actor will stop: `distance` short of a target that it follows.
  WorldPosition Destination() const;

  bool operator==(const WorldMovement&) const = default;
};

// The packet about an actor that begins to turn.
struct WorldRotation {
  std::int32_t objectId = 0, heading = 0, side = 0, speed = 0;

  // `reader` is expected right after the opcode.
  static WorldRotation Read(WireReader& reader);
  void Apply(WorldEntity& actor) const;
};

// The path that the server has planned for the own character. It is a reusable buffer.
struct MoveRoute {
  static constexpr int Capacity = 256;

  WorldPosition goal;
  int count = 0;
  std::array<WorldPosition, Capacity> points;

  void CopyFrom(const MoveRoute& other);
  bool operator==(const MoveRoute&) const = default;
};

struct MoveRouteProtocol {
  static constexpr int Version = 1, RouteOpcode = 0x0F11, CapabilityMoveRoute = 2, MaxPoints = MoveRoute::Capacity;

  static bool Is(ByteSpan packet) { return PacketKey(packet) == WorldOpcode::MoveRoute; }
  // Returns false for another packet or another version, and then leaves `into` unchanged.
  static bool TryRead(ByteSpan packet, MoveRoute& into);
};

}  // namespace orvessa
