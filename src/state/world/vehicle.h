#pragma once

#include <cstdint>
#include <optional>

#include "state/world/world_position.h"

namespace orvessa {

// Travel at a constant speed from one point to another.
struct Course {
  WorldPosition origin, destination;
  double started = 0;
  double speed = 0;  // units per second
  bool moving = false;

  static WorldPosition Along(WorldPosition from, WorldPosition to, double started, double speed, double now);
  WorldPosition Sample(double now) const { return Along(origin, destination, started, moving ? speed : 0, now); }

  bool operator==(const Course&) const = default;
};

// A ship or the like, on its course through the world.
struct VehicleState : Course {
  std::int32_t objectId = 0, heading = 0, rotationSpeed = 0;

  // The heading of the deck's X axis: a quarter turn from the course.
  std::int32_t DeckHeading() const { return ((heading & 0xFFFF) + 16384) & 0xFFFF; }

  // Convert between deck and world. Both throw OverflowError for a point beyond the range of coordinates.
  WorldPosition ToWorld(WorldPosition local, double now) const;
  WorldPosition ToLocal(WorldPosition world, double now) const;
  std::optional<WorldPosition> TryToWorld(WorldPosition local, double now) const;

  bool operator==(const VehicleState&) const = default;
};

// An actor on a deck. Its course and heading are in the coordinates of that deck.
struct PassengerState : Course {
  std::int32_t vehicleId = 0, heading = 0;

  bool IsMoving(double now) const { return moving && Sample(now) != destination; }

  bool operator==(const PassengerState&) const = default;
};

}  // namespace orvessa
