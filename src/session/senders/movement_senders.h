/*
 * Sends the character's movement on foot and in vehicles. Most packets come from request builders,
 * and one is written in place; the result is the task of SendWorld.
 */
#pragma once

#include "protocol/wire_writer.h"
#include "session/game_session.h"
#include "state/world/world_requests.h"

namespace orvessa::senders {

// The target comes before the origin. Both have the same type, so swapped arguments would compile.
inline Task<bool> Move(GameSession& session, WorldPosition target, WorldPosition origin) {
  return session.SendWorld(MovementRequests::Move(target, origin));
}

// Has no builder: the packet is the byte 0x4A followed by the heading as a 32-bit value, five
// bytes in all.
inline Task<bool> MoveToward(GameSession& session, std::int32_t heading) {
  return session.SendWorld(WireWriter().C(0x4A).D(heading).Bytes());
}

inline Task<bool> StopMoving(GameSession& session) { return session.SendWorld(MovementRequests::Stop()); }

inline Task<bool> ReportPosition(GameSession& session, WorldPosition position, std::int32_t heading) {
  return session.SendWorld(MovementRequests::Position(position, heading));
}

inline Task<bool> MoveInVehicle(GameSession& session, std::int32_t id, WorldPosition target, WorldPosition origin) {
  return session.SendWorld(VehicleRequests::Move(id, target, origin));
}

inline Task<bool> BoardVehicle(GameSession& session, std::int32_t id, WorldPosition point) {
  return session.SendWorld(VehicleRequests::Board(id, point));
}

inline Task<bool> LeaveVehicle(GameSession& session, std::int32_t id, WorldPosition point) {
  return session.SendWorld(VehicleRequests::Leave(id, point));
}

}  // namespace orvessa::senders
