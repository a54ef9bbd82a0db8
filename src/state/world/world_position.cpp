/*
 * Distances, interpolation and headings for world points, computed in double and rounded only when
 * a result must be an integer again.
 */
#include "state/world/world_position.h"

#include <cmath>
#include <numbers>

#include "runtime/numbers.h"

namespace orvessa {

namespace {

// Heading units in half a turn, equal to pi radians.
constexpr double HalfTurn = 32768;

// Computed in double, because the difference of two coordinates may not fit their own type.
double Delta(std::int32_t from, std::int32_t to) { return static_cast<double>(to) - from; }

}  // namespace

double SquaredDistance(WorldPosition a, WorldPosition b) {
  const double x = Delta(a.x, b.x), y = Delta(a.y, b.y), z = Delta(a.z, b.z);
  return x * x + y * y + z * z;
}

double HorizontalDistance(WorldPosition a, WorldPosition b) {
  return std::sqrt(SquaredDistance({a.x, a.y, 0}, {b.x, b.y, 0}));
}

WorldPosition PointBetween(WorldPosition from, WorldPosition to, double part, double whole) {
  const auto axis = [&](std::int32_t a, std::int32_t b) {
    // Going from 10 to 20 with part 1 and whole 4 gives 12.5, which rounds to 12.
    return RoundTo<std::int32_t>(a + Delta(a, b) * part / whole);
  };
  return {axis(from.x, to.x), axis(from.y, to.y), axis(from.z, to.z)};
}

std::int32_t HeadingOfTravel(WorldPosition from, WorldPosition to, std::int32_t otherwise) {
  if (from.x == to.x && from.y == to.y) return otherwise;
  const double angle = std::atan2(Delta(from.y, to.y), Delta(from.x, to.x));
  // The mask brings negative angles into 0..65535. Travel along +x gives 0 and along +y 16384;
  // along -y the result -16384 becomes 49152.
  return RoundTo<std::int32_t>(angle * HalfTurn / std::numbers::pi) & 0xFFFF;
}

double HeadingRadians(std::int32_t heading) { return heading * std::numbers::pi / HalfTurn; }

}  // namespace orvessa
