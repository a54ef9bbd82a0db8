#pragma once

#include <cstdint>
#include <optional>

#include "state/id_index.h"
#include "state/world/actor_table.h"

namespace orvessa {

using VehicleMap = OrderedMap<std::int32_t, VehicleState>;

// The vehicles of the world and the actors on their decks.
class VehicleTraffic {
 public:
  static constexpr std::size_t MaximumVehicles = 256;

  // Throws OverflowError for a packet that would put a passenger beyond the range of coordinates.
  bool Apply(ByteSpan packet, ActorTable& actors, double now);
  // Removes the vehicle, and puts its passengers down where they are.
  void RemoveVehicle(std::int32_t id, ActorTable& actors, double now);
  void AdvancePassengers(ActorTable& actors, double now) const;

  const VehicleMap& Vehicles() const { return vehicles; }
  std::optional<WorldPosition> TryPassengerPosition(const WorldEntity& actor, double now) const;

 private:
  struct PassengerPacket;

  void Place(WireReader& reader, bool announce, const ActorTable& actors, double now);
  void Depart(WireReader& reader, const ActorTable& actors, double now);
  void ChangeRunState(WireReader& reader, double now);
  void Store(const VehicleState& vehicle, const ActorTable& actors);
  void ApplyPassenger(const PassengerPacket& packet, ActorTable& actors, double now);
  PassengerState NextCourse(const PassengerPacket& packet, const WorldEntity& actor, double now) const;
  void TrackRider(const WorldEntity& rider, const ActorTable& actors);

  VehicleMap vehicles;
  IdIndex riders;
};

}  // namespace orvessa
