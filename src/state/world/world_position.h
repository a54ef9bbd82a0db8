#pragma once

#include <cstdint>

#include "protocol/wire_reader.h"
#include "protocol/wire_writer.h"

namespace orvessa {

// A point in the server's units.
struct WorldPosition {
  static constexpr int WireSize = 12;

  std::int32_t x = 0, y = 0, z = 0;

  static WorldPosition Read(WireReader& reader) { return {reader.D(), reader.D(), reader.D()}; }
  WireWriter& Write(WireWriter& writer) const { return writer.D(x).D(y).D(z); }

  bool operator==(const WorldPosition&) const = default;
};

double SquaredDistance(WorldPosition a, WorldPosition b);
double HorizontalDistance(WorldPosition a, WorldPosition b);

// Returns the point at `part / whole` of the way, which must lie in 0..1. Halves are rounded to even.
WorldPosition PointBetween(WorldPosition from, WorldPosition to, double part, double whole = 1);

// Returns the heading, 65536 units to a turn, or `otherwise` when the way leads straight up or nowhere.
std::int32_t HeadingOfTravel(WorldPosition from, WorldPosition to, std::int32_t otherwise);
double HeadingRadians(std::int32_t heading);

}  // namespace orvessa
