#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "runtime/clock.h"
#include "state/lobby/character_slot.h"
#include "state/pets/pet_store.h"
#include "state/world/actor_table.h"
#include "state/world/movement.h"
#include "state/world/vehicle_traffic.h"
#include "state/world/world_lifecycle.h"

namespace orvessa {

// The world as the server describes it. It raises no events: readers compare the revisions of its actors and stores.
// Main thread only. `now` is the moment at which a packet arrived, in seconds.
class WorldState {
 public:
  static constexpr int MinutesPerDay = 1440, RealSecondsPerGameMinute = 10;

  // The clock drives the time of day.
  explicit WorldState(Clock& clock = Clock::System()) : clock(&clock) {}

  // Returns whether the packet was about the world. A DataError leaves the world unchanged.
  bool Apply(ByteSpan packet, double now);
  // Applies the confirmation of the chosen character. `reader` is expected right after the opcode.
  void Selected(WireReader& reader);
  // Reads the records of the character list. `reader` is expected right after the opcode.
  static std::vector<CharacterSlot> Characters(WireReader& reader);

  const EntityMap& Entities() const { return actors.Entities(); }
  const ActorTable& Actors() const { return actors; }
  // Returns null for an actor that is not known.
  WorldEntity* Find(std::int32_t id) const { return actors.Find(id); }
  // Returns the actor, and adds it when it is not known.
  WorldEntity& Entity(std::int32_t id) { return actors.Entity(id); }
  std::int32_t PlayerId() const { return playerId; }  // 0 until the server has sent it
  WorldEntity* Player() const { return Find(playerId); }
  std::int32_t OwnSummonId() const { return pet.Active() ? pet.Info()->objectId : 0; }

  void RememberNpcName(std::int32_t templateId, const std::string& name) { actors.RememberNpcName(templateId, name); }
  std::optional<std::string> TryNpcName(std::int32_t templateId) const;

  const VehicleMap& Vehicles() const { return traffic.Vehicles(); }
  // To be called once a frame: moves the passengers along with their vehicles.
  void AdvancePassengers(double now) { traffic.AdvancePassengers(actors, now); }
  std::optional<WorldPosition> TryPassengerPosition(const WorldEntity& actor, double now) const {
    return traffic.TryPassengerPosition(actor, now);
  }

  // Both are -1 while the time of day is not known.
  int GameMinuteOfDay() const;
  float GameMinuteOfDayExact() const;

  // Returns the movement that Apply has just decoded from this very packet, to save decoding it again.
  std::optional<WorldMovement> TryLastMovement(ByteSpan packet) const;

  // Distinguishes this world from every other, even from a later one at the same address.
  const std::shared_ptr<const void>& Identity() const { return identity; }

  WorldLifecycle lifecycle;
  PetStore pet;
  std::optional<DoorConfirmation> doorConfirmation;  // cleared by the code that shows it
  std::int32_t lastAppearanceObjectId = 0;           // the player whose looks the last packet described, or 0

 private:
  bool ApplyMovement(ByteSpan packet);
  bool ApplyActorInfo(ByteSpan packet, double now);
  bool ApplyDoorOrSign(ByteSpan packet, double now);
  bool ApplyPet(ByteSpan packet, double now);
  bool ApplyLifecycle(ByteSpan packet, double now);
  void ApplyStatus(WireReader& reader);
  void ObserveAppearance(WorldEntity& actor);
  void ObserveTeleport(WorldEntity& actor);
  void BindPlayer(std::int32_t id);
  void RemoveObject(std::int32_t id, double now);
  double ExactMinute() const;

  Clock* clock;
  ActorTable actors;
  VehicleTraffic traffic;
  std::int32_t playerId = 0;
  int selectedGameMinute = -1;
  double selectedAt = 0;

  // Buffers are reused for later packets, so the address alone does not identify a packet.
  ByteSpan lastMovementPacket;
  std::array<Byte, WorldMovement::LongestPacket> lastMovementBytes{};
  WorldMovement lastMovement;

  std::shared_ptr<const void> identity = std::make_shared<char>();
};

}  // namespace orvessa
