/*
 * Keeps the vehicles by identity and carries the actors on their decks. Apply sorts packets by
 * opcode: vehicle packets update a course in the world, passenger packets one in deck coordinates
 * that is stored on the actor. A rider's world position follows from both courses, so
 * AdvancePassengers has to run for riders to move along. `riders` only narrows the search and may
 * name actors that have left, so whoever walks it asks Rides again.
 */
#include "state/world/vehicle_traffic.h"

#include "state/packet_checks.h"
#include "state/world/world_opcodes.h"

namespace orvessa {

namespace {

constexpr int Stopped = 0, LastRunState = 2;

// The actor's own passenger state decides. A null actor rides nothing, so the result of a lookup
// can be passed in directly.
bool Rides(const WorldEntity* actor, std::int32_t vehicleId) {
  return actor && actor->passenger && actor->passenger->vehicleId == vehicleId;
}

// Checks only the ends of both courses: both are straight lines, so everything in between fits, too.
void RequireFit(VehicleState vehicle, const PassengerState& passenger) {
  // A vehicle that is not moving samples to its origin at any time, so setting the origin below
  // chooses the centre, and the time 0 has no effect.
  vehicle.moving = false;
  // The list holds copies, so overwriting the origin does not disturb the second end. ToWorld is
  // called only for its exception.
  for (const WorldPosition centre : {vehicle.origin, vehicle.destination}) {
    vehicle.origin = centre;
    vehicle.ToWorld(passenger.origin, 0);
    vehicle.ToWorld(passenger.destination, 0);
  }
}

}  // namespace

struct VehicleTraffic::PassengerPacket {
  PassengerPacket(int opcode, WireReader& reader)
      : opcode(opcode), actorId(reader.D()), vehicleId(reader.D()), point(WorldPosition::Read(reader)), from(point) {
    // Only a move has a second position, its start; `point` is then the destination. For the other
    // opcodes both are the same.
    if (opcode == WorldOpcode::MoveOnDeck) from = WorldPosition::Read(reader);
    if (opcode == WorldOpcode::StopOnDeck || opcode == WorldOpcode::PositionOnDeck) heading = reader.D();
    reader.End();
    Demand(actorId >= 1 && vehicleId >= 1, "Passenger fields");
  }

  // Members are initialised in the order of their declaration, and the constructor reads the
  // packet while doing so. Reordering them would misread the fields.
  int opcode;
  std::int32_t actorId, vehicleId;
  WorldPosition point, from;
  std::optional<std::int32_t> heading;
};

// True means that the opcode is one of those handled here, even if the packet was ignored, as for
// an unknown vehicle.
bool VehicleTraffic::Apply(ByteSpan packet, ActorTable& actors, double now) {
  WireReader reader(packet);
  switch (const int opcode = reader.C()) {
    case WorldOpcode::VehicleInfo:
    case WorldOpcode::VehiclePosition: Place(reader, opcode == WorldOpcode::VehicleInfo, actors, now); return true;
    case WorldOpcode::VehicleDeparture: Depart(reader, actors, now); return true;
    case WorldOpcode::VehicleRunState: ChangeRunState(reader, now); return true;
    case WorldOpcode::GetOnVehicle:
    case WorldOpcode::GetOffVehicle:
    case WorldOpcode::MoveOnDeck:
    case WorldOpcode::StopOnDeck:
    case WorldOpcode::PositionOnDeck: ApplyPassenger(PassengerPacket(opcode, reader), actors, now); return true;
    default: return false;
  }
}

void VehicleTraffic::Place(WireReader& reader, bool announce, const ActorTable& actors, double now) {
  const std::int32_t id = ReadId(reader, "Vehicle identity");
  const WorldPosition position = WorldPosition::Read(reader);
  const std::int32_t heading = reader.D();
  reader.End();
  const VehicleState* known = vehicles.Find(id);
  // Only VehicleInfo introduces a vehicle. A position for an unknown one is dropped.
  if (!known && !announce) return;
  Demand(known || vehicles.size() < MaximumVehicles, "Vehicle limit");
  // Starting from the known state keeps its speed, rotation speed and whether it moves.
  VehicleState vehicle = known ? *known : VehicleState{};
  vehicle.objectId = id;
  vehicle.origin = position;
  vehicle.started = now;
  vehicle.heading = heading;
  // A moving vehicle goes on to its old destination from the corrected point. For one at rest both
  // ends must agree, or RequireFit would test an outdated end.
  if (!vehicle.moving) vehicle.destination = position;
  Store(vehicle, actors);
}

void VehicleTraffic::Depart(WireReader& reader, const ActorTable& actors, double now) {
  const std::int32_t id = reader.D(), speed = reader.D(), rotationSpeed = reader.D();
  const WorldPosition destination = WorldPosition::Read(reader);
  reader.End();
  Demand(id >= 1 && speed >= 0 && rotationSpeed >= 0, "Vehicle departure fields");
  const VehicleState* known = vehicles.Find(id);
  if (!known) return;
  // The packet names no starting point, so the new course begins where the old one has got to:
  // halfway from 0 to 100 it starts at 50.
  const Course course{known->Sample(now), destination, now, static_cast<double>(speed), speed != 0};
  Store({course, id, HeadingOfTravel(course.origin, destination, known->heading), rotationSpeed}, actors);
}

void VehicleTraffic::ChangeRunState(WireReader& reader, double now) {
  const std::int32_t id = reader.D(), state = reader.D();
  reader.End();
  Demand(id >= 1 && Between(state, Stopped, LastRunState), "Vehicle state");
  VehicleState* vehicle = vehicles.Find(id);
  if (!vehicle || state != Stopped) return;
  // Sampled before `started` and `moving` change. After either change the sample would be the old
  // origin, and the vehicle would jump back.
  vehicle->origin = vehicle->destination = vehicle->Sample(now);
  vehicle->started = now;
  vehicle->moving = false;
}

// Each current rider is checked before the vehicle is set, so an exception leaves the old course
// in place.
void VehicleTraffic::Store(const VehicleState& vehicle, const ActorTable& actors) {
  riders.ForEach(vehicle.objectId, [&](std::int32_t id) {
    const WorldEntity* rider = actors.Find(id);
    if (Rides(rider, vehicle.objectId)) RequireFit(vehicle, *rider->passenger);
  });
  vehicles.Set(vehicle.objectId, vehicle);
}

void VehicleTraffic::ApplyPassenger(const PassengerPacket& packet, ActorTable& actors, double now) {
  WorldEntity* actor = actors.Find(packet.actorId);
  // Except for getting on, the actor must already ride this very vehicle. A late packet about a
  // previous one therefore changes nothing.
  if (!actor || (packet.opcode != WorldOpcode::GetOnVehicle && !Rides(actor, packet.vehicleId))) return;
  if (packet.opcode == WorldOpcode::GetOffVehicle) {
    actor->passenger.reset();
    // This point is in world coordinates, unlike those of the other passenger packets.
    return actor->StopAt(packet.point);
  }
  const PassengerState course = NextCourse(packet, *actor, now);
  // An actor may board a vehicle that is not known yet. The course is then kept unchecked, and
  // Store checks it once the vehicle appears.
  if (const VehicleState* vehicle = vehicles.Find(packet.vehicleId)) RequireFit(*vehicle, course);
  actor->passenger = course;
  TrackRider(*actor, actors);
  actor->moving = course.moving;
  actor->ClearActorAction();
  // Needs the passenger state set above. Without a known vehicle the actor keeps its position.
  actor->SetPosition(TryPassengerPosition(*actor, now).value_or(actor->position));
}

PassengerState VehicleTraffic::NextCourse(const PassengerPacket& packet, const WorldEntity& actor, double now) const {
  PassengerState course;
  if (Rides(&actor, packet.vehicleId)) {
    course = *actor.passenger;
  } else {
    // Makes the heading relative to the deck: 20000 in the world on a deck at 16384 gives 3616.
    // With an unknown vehicle it stays as it is.
    const VehicleState* vehicle = vehicles.Find(packet.vehicleId);
    course.vehicleId = packet.vehicleId;
    // Headings wrap around, so the subtraction may too.
    course.heading = static_cast<std::int32_t>(std::int64_t{actor.heading} - (vehicle ? vehicle->DeckHeading() : 0));
  }
  // A position for a walking passenger only corrects the point that it walks from.
  const bool correction = packet.opcode == WorldOpcode::PositionOnDeck && course.moving;
  // A walk to (100, 0) that is corrected at (40, 0) keeps its destination and restarts from there,
  // which is why the start time is reset as well.
  course.origin = packet.from;
  if (!correction) course.destination = packet.point;
  course.moving = correction || packet.opcode == WorldOpcode::MoveOnDeck;
  course.started = now;
  course.speed = actor.MovementSpeed();
  course.heading = packet.heading.value_or(HeadingOfTravel(course.origin, course.destination, course.heading));
  return course;
}

void VehicleTraffic::TrackRider(const WorldEntity& rider, const ActorTable& actors) {
  // Getting off does not remove an entry from the index, so old ones pile up. A crowded index is
  // rebuilt from the actors that are passengers now.
  if (riders.IsCrowded()) {
    riders.Clear();
    for (const auto& [id, actor] : actors.Entities()) {
      if (actor->passenger) riders.Add(actor->passenger->vehicleId, id);
    }
    riders.Rebuilt();
  }
  riders.Add(rider.passenger->vehicleId, rider.objectId);
}

void VehicleTraffic::RemoveVehicle(std::int32_t id, ActorTable& actors, double now) {
  riders.ForEach(id, [&](std::int32_t riderId) {
    WorldEntity* rider = actors.Find(riderId);
    if (!Rides(rider, id)) return;
    // The position needs both the passenger state and the vehicle, so the one is reset and the
    // other removed only afterwards.
    rider->StopAt(TryPassengerPosition(*rider, now).value_or(rider->position));
    rider->passenger.reset();
  });
  riders.Forget(id);
  vehicles.Remove(id);
}

// Returns nothing for an actor that is no passenger, for an unknown vehicle and for a point out of
// range.
std::optional<WorldPosition> VehicleTraffic::TryPassengerPosition(const WorldEntity& actor, double now) const {
  const VehicleState* vehicle = actor.passenger ? vehicles.Find(actor.passenger->vehicleId) : nullptr;
  return vehicle ? vehicle->TryToWorld(actor.passenger->Sample(now), now) : std::nullopt;
}

void VehicleTraffic::AdvancePassengers(ActorTable& actors, double now) const {
  for (const auto& entry : vehicles) {
    const std::int32_t vehicleId = entry.first;
    riders.ForEach(vehicleId, [&](std::int32_t id) {
      WorldEntity* rider = actors.Find(id);
      const auto position = Rides(rider, vehicleId) ? TryPassengerPosition(*rider, now) : std::nullopt;
      if (!position) return;
      rider->position = *position;
      // This is about walking on the deck: a rider standing on a sailing ship does not count as
      // moving.
      rider->moving = rider->passenger->IsMoving(now);
    });
  }
}

}  // namespace orvessa
