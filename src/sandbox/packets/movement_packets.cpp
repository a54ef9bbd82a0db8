/*
 * Builds the packets that move, turn and place characters and vehicles. Two helpers write the
 * common openings, an id with a position and an id with a vehicle and a point, and return an open
 * writer to which each function adds its own ending. The order of two positions varies between
 * packets and both have the same type, so the compiler will not notice a swap. Nothing is checked
 * or remembered here.
 */
#include "sandbox/packets/movement_packets.h"

#include "sandbox/packets/packet_fields.h"
#include "state/world/movement.h"
#include "state/world/world_opcodes.h"

namespace orvessa::packets {

namespace {

// Serves packets in which the position comes directly after the id; where other numbers stand
// between them, the function starts from Begin itself.
WireWriter Placed(int opcode, std::int32_t id, WorldPosition position) { return Begin(opcode).D(id).B(At(position)); }

// The passenger's id goes before the vehicle's. Both are plain integers, so callers must keep this
// order.
WireWriter Passenger(int opcode, std::int32_t id, std::int32_t vehicleId, WorldPosition point) {
  return Begin(opcode).D(id).D(vehicleId).B(At(point));
}

}  // namespace

Bytes MoveToLocation(std::int32_t id, WorldPosition destination, WorldPosition origin) {
  // The destination goes first and the origin second.
  return Placed(WorldOpcode::MoveToLocation, id, destination).B(At(origin)).Bytes();
}

Bytes MoveToTarget(std::int32_t id, std::int32_t targetId, std::int32_t distance, WorldPosition origin,
                   WorldPosition target) {
  // The origin comes before the target here, the reverse of MoveToLocation, and the ids and
  // distance precede both.
  return Begin(WorldOpcode::MoveToTarget).D(id).D(targetId).D(distance).B(At(origin)).B(At(target)).Bytes();
}

Bytes StopMove(std::int32_t id, WorldPosition position, std::int32_t heading) {
  return Placed(WorldOpcode::StopMove, id, position).D(heading).Bytes();
}

Bytes ValidateLocation(std::int32_t id, WorldPosition position, std::int32_t heading) {
  return Placed(WorldOpcode::ValidateLocation, id, position).D(heading).C(1).Bytes();
}

Bytes Teleport(std::int32_t id, WorldPosition position, std::int32_t heading) {
  // The heading stands between two zeros, unlike StopMove, where it follows the position directly.
  return Placed(WorldOpcode::Teleport, id, position).D(0).D(heading).D(0).Bytes();
}

Bytes FlyToLocation(std::int32_t id, WorldPosition destination, WorldPosition origin, std::int32_t type) {
  // The twelve zeros are a fixed tail, written whatever the type.
  return Placed(WorldOpcode::FlyToLocation, id, destination).B(At(origin)).D(type).Zeros(12).Bytes();
}

Bytes StartRotation(std::int32_t id, std::int32_t heading, std::int32_t side, std::int32_t speed) {
  return Words(WorldOpcode::StartRotation, {id, heading, side, speed});
}

Bytes StopRotation(std::int32_t id, std::int32_t heading, std::int32_t speed) {
  // The speed comes third here, where StartRotation has the side, and a zero fills the fourth
  // place.
  return Words(WorldOpcode::StopRotation, {id, heading, speed, 0});
}

Bytes RotationEnd(std::int32_t id, std::int32_t heading) { return Words(WorldOpcode::RotationEnd, {id, heading}); }

Bytes Route(WorldPosition goal, const std::vector<WorldPosition>& points) {
  WireWriter w = Begin(WorldOpcode::MoveRoute);
  // The version comes first, ahead of anything that depends on the layout. The goal is sent apart
  // from the points and is not counted among them, so an empty route still gives the goal and a
  // count of 0.
  w.C(MoveRouteProtocol::Version).B(At(goal)).H(points.size());
  for (const WorldPosition& point : points) point.Write(w);
  return w.Bytes();
}

Bytes VehicleInfo(std::int32_t id, WorldPosition position, std::int32_t heading) {
  return Placed(WorldOpcode::VehicleInfo, id, position).D(heading).Bytes();
}

Bytes VehiclePosition(std::int32_t id, WorldPosition position, std::int32_t heading) {
  // Has the same fields as VehicleInfo and differs only in its opcode.
  return Placed(WorldOpcode::VehiclePosition, id, position).D(heading).Bytes();
}

Bytes VehicleDeparture(std::int32_t id, std::int32_t speed, std::int32_t rotationSpeed, WorldPosition destination) {
  // Both speeds stand between the id and the destination, so Placed does not fit.
  return Begin(WorldOpcode::VehicleDeparture).D(id).D(speed).D(rotationSpeed).B(At(destination)).Bytes();
}

Bytes VehicleRunState(std::int32_t id, std::int32_t state) { return Words(WorldOpcode::VehicleRunState, {id, state}); }

Bytes GetOnVehicle(std::int32_t id, std::int32_t vehicleId, WorldPosition point) {
  return Passenger(WorldOpcode::GetOnVehicle, id, vehicleId, point).Bytes();
}

Bytes GetOffVehicle(std::int32_t id, std::int32_t vehicleId, WorldPosition point) {
  return Passenger(WorldOpcode::GetOffVehicle, id, vehicleId, point).Bytes();
}

Bytes MoveOnDeck(std::int32_t id, std::int32_t vehicleId, WorldPosition destination, WorldPosition origin) {
  // As in MoveToLocation, the destination precedes the origin; Passenger writes the first and the
  // second is appended.
  return Passenger(WorldOpcode::MoveOnDeck, id, vehicleId, destination).B(At(origin)).Bytes();
}

Bytes StopOnDeck(std::int32_t id, std::int32_t vehicleId, WorldPosition point, std::int32_t heading) {
  return Passenger(WorldOpcode::StopOnDeck, id, vehicleId, point).D(heading).Bytes();
}

Bytes PositionOnDeck(std::int32_t id, std::int32_t vehicleId, WorldPosition point, std::int32_t heading) {
  // Has the layout of StopOnDeck under another opcode, so a change to one does not carry over to
  // the other.
  return Passenger(WorldOpcode::PositionOnDeck, id, vehicleId, point).D(heading).Bytes();
}

}  // namespace orvessa::packets
