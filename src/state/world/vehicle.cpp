/*
 * Computes where something on a course is at a given time, and converts points between a deck and
 * the world. Both conversions sample the vehicle at `now` and turn by its deck heading around that
 * centre, so a result holds only for that moment.
 */
#include "state/world/vehicle.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "runtime/errors.h"
#include "runtime/numbers.h"

namespace orvessa {

namespace {

// Converts whole numbers to a position, or returns nothing when one does not fit.
std::optional<WorldPosition> Narrow(double x, double y, double z) {
  using Limits = std::numeric_limits<std::int32_t>;
  if (std::min({x, y, z}) < Limits::min() || std::max({x, y, z}) > Limits::max()) return std::nullopt;
  return WorldPosition{TruncateTo<std::int32_t>(x), TruncateTo<std::int32_t>(y), TruncateTo<std::int32_t>(z)};
}

WorldPosition OrOverflow(std::optional<WorldPosition> position) {
  if (!position) throw OverflowError("Deck position out of range");
  return *position;
}

}  // namespace

WorldPosition Course::Along(WorldPosition from, WorldPosition to, double started, double speed, double now) {
  if (speed <= 0) return from;
  const double distance = std::sqrt(SquaredDistance(from, to));
  if (distance <= 0) return to;
  // The share travelled is kept within 0 and 1: over 100 units at speed 50, one second gives 0.5
  // and three seconds give 1. A time before the start gives `from`.
  return PointBetween(from, to, std::min(1.0, std::max(0.0, now - started) * speed / distance));
}

std::optional<WorldPosition> VehicleState::TryToWorld(WorldPosition local, double now) const {
  const WorldPosition centre = Sample(now);
  const double angle = HeadingRadians(DeckHeading()), cos = std::cos(angle), sin = std::sin(angle);
  // With the deck at a quarter turn, local (10, 0) becomes the centre plus (0, 10). Height is only
  // shifted.
  return Narrow(RoundEven(cos * local.x - sin * local.y) + centre.x,
                RoundEven(sin * local.x + cos * local.y) + centre.y, static_cast<double>(local.z) + centre.z);
}

WorldPosition VehicleState::ToWorld(WorldPosition local, double now) const {
  return OrOverflow(TryToWorld(local, now));
}

WorldPosition VehicleState::ToLocal(WorldPosition world, double now) const {
  const WorldPosition centre = Sample(now);
  const double angle = HeadingRadians(DeckHeading()), cos = std::cos(angle), sin = std::sin(angle);
  const double x = static_cast<double>(world.x) - centre.x, y = static_cast<double>(world.y) - centre.y;
  // The opposite rotation, after the centre is subtracted. Both directions round, so a round trip
  // can be off by one.
  return OrOverflow(
      Narrow(RoundEven(x * cos + y * sin), RoundEven(y * cos - x * sin), static_cast<double>(world.z) - centre.z));
}

}  // namespace orvessa
