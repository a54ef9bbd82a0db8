#pragma once

#include <cstdint>

#include "state/world/world_position.h"

namespace orvessa {

struct DeathOptions;
struct GroundItem;
struct ServerConfirmation;

struct MovementRequests {
  static Bytes Move(WorldPosition target, WorldPosition origin);
  static Bytes Stop();
  static Bytes Position(WorldPosition position, std::int32_t heading);
};

struct ActionRequests {
  static constexpr std::int32_t LastActionId = 0xFFFF;

  static Bytes Use(std::int32_t id, bool control, bool shift);
  // Answers the actor that has proposed a gesture for two.
  static Bytes CoupleReply(std::int32_t actionId, std::int32_t objectId, bool accepted);
};

struct VehicleRequests {
  static Bytes Board(std::int32_t id, WorldPosition local);
  static Bytes Leave(std::int32_t id, WorldPosition world);
  // For a character on a ship: both points are in the coordinates of its deck.
  static Bytes Move(std::int32_t id, WorldPosition target, WorldPosition origin);
};

struct WorldActionRequests {
  static Bytes Pickup(const GroundItem& item, WorldPosition origin);
  static Bytes Restart(const DeathOptions& options, std::int32_t type);
  static Bytes Answer(const ServerConfirmation& value, bool accept);
  // Tells the server that the client is ready to appear in the world.
  static Bytes Appearing();
};

}  // namespace orvessa
