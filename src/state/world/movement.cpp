/*
 * Decodes the packets that move, turn, stop or place an actor, and applies them to the matching
 * entity. Reading and applying are separate steps: a packet is decoded and checked as a plain
 * value first, and Apply then requires that the actor is the one it names. Planned routes go into
 * a buffer owned by the caller, which is written after the packet's layout has been checked.
 */
#include "state/world/movement.h"

#include <algorithm>

#include "state/packet_checks.h"
#include "state/world/world_entity.h"
#include "state/world/world_opcodes.h"

namespace orvessa {

std::optional<WorldMovement> WorldMovement::TryRead(ByteSpan packet) {
  Demand(!packet.empty(), "Empty world movement packet");
  WireReader reader(packet);
  WorldMovement move{.opcode = reader.C()};
  switch (move.opcode) {
    case WorldOpcode::MoveToLocation:
      // The two moving packets order their points differently: here the target precedes the
      // origin, while MoveToTarget sends the origin first.
      move.objectId = reader.D();
      move.target = WorldPosition::Read(reader);
      move.origin = WorldPosition::Read(reader);
      break;
    case WorldOpcode::MoveToTarget:
      move.objectId = reader.D();
      move.targetId = reader.D();
      move.distance = reader.D();
      move.origin = WorldPosition::Read(reader);
      move.target = WorldPosition::Read(reader);
      Demand(move.targetId >= 1 && move.distance >= 0, "Invalid movement target/range");
      break;
    case WorldOpcode::StopRotation:
      move.objectId = reader.D();
      move.heading = reader.D();
      move.rotationSpeed = reader.D();
      Demand(reader.D() == 0, "StopRotation reserved field");
      break;
    case WorldOpcode::StopMove:
    case WorldOpcode::ValidateLocation:
      move.objectId = reader.D();
      // One position fills both points, so Destination gives the place where the actor stands.
      move.origin = move.target = WorldPosition::Read(reader);
      move.heading = reader.D();
      if (move.opcode == WorldOpcode::ValidateLocation) Demand(reader.C() == 1, "ValidateLocation heading marker");
      break;
    // Leaves before the checks below, because the layout of an unrelated packet is not known here.
    default: return std::nullopt;
  }
  reader.End();
  Demand(move.objectId >= 1, "Invalid movement object");
  return move;
}

WorldPosition WorldMovement::Destination() const {
  if (opcode != WorldOpcode::MoveToTarget || distance == 0) return target;
  // With a way of 100 and a distance of 30, the actor stops 70 along the line. If it is already
  // within the distance it stays at the origin, which also keeps a way of zero out of
  // PointBetween.
  const double way = HorizontalDistance(origin, target);
  return way <= distance ? origin : PointBetween(origin, target, way - distance, way);
}

void WorldMovement::Apply(WorldEntity& actor) const {
  actor.RequireIdentity(objectId, "Movement must address an existing matching actor");
  if (StartsMovement()) {
    actor.SetPosition(origin);
    actor.destination = Destination();
    // A dead actor still gets the new position and destination but does not walk. A MoveToLocation
    // whose two points are equal ends a movement.
    actor.moving = !actor.dead && !EndsMovement();
    // Following a target or ending a walk does not count as a new route.
    if (opcode == WorldOpcode::MoveToLocation && origin != target) ++actor.routeRevision;
    return;
  }
  actor.SetHeading(heading);
  if (opcode == WorldOpcode::StopRotation) actor.rotation.Stop(rotationSpeed);
  if (opcode == WorldOpcode::StopMove) actor.StopAt(origin);
  if (opcode == WorldOpcode::ValidateLocation) actor.SetPosition(origin);
}

WorldRotation WorldRotation::Read(WireReader& reader) {
  // A braced list is evaluated from left to right, so the reads fill objectId, heading, side and
  // speed in wire order.
  const WorldRotation rotation{reader.D(), reader.D(), reader.D(), reader.D()};
  reader.End();
  Demand(rotation.objectId >= 1, "StartRotation object identity");
  return rotation;
}

void WorldRotation::Apply(WorldEntity& actor) const {
  actor.RequireIdentity(objectId, "StartRotation actor identity");
  actor.SetHeading(heading);
  actor.rotation.Start(side, speed);
}

void MoveRoute::CopyFrom(const MoveRoute& other) {
  goal = other.goal;
  count = other.count;
  std::copy_n(other.points.begin(), count, points.begin());
}

bool MoveRouteProtocol::TryRead(ByteSpan packet, MoveRoute& into) {
  if (!Is(packet)) return false;
  WireReader reader = BodyOf(packet);
  if (reader.C() != Version) return false;
  const WorldPosition goal = WorldPosition::Read(reader);
  const int count = reader.H();
  // The count must be checked before it sizes the view and before the loop writes to the fixed
  // array of points.
  Demand(Between(count, 1, MaxPoints), "Bad move route point count");
  WireReader points(reader.View(count * WorldPosition::WireSize));
  reader.End();
  // The buffer is written only from here on. The view holds exactly the bytes of `count` points,
  // so the loop cannot run short and leave a route half replaced.
  into.goal = goal;
  into.count = count;
  for (int i = 0; i < count; ++i) into.points[i] = WorldPosition::Read(points);
  return true;
}

}  // namespace orvessa
