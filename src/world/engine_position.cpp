/*
 * Converts metres to server units, and headings to angles and rotations.
 */
#include "world/engine_position.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace orvessa {
namespace {

constexpr float DegreesInHeadingUnit = 360.f / 65536;

std::int32_t ServerUnits(float metres) {
  using Limits = std::numeric_limits<std::int32_t>;
  const float units = metres * ServerUnitsInMetre;  // single precision, as in EnginePosition
  if (std::isnan(units)) return 0;
  // Clamped as double, because a float would round the upper limit to 2147483648, which no longer
  // fits.
  return std::int32_t(std::clamp<double>(std::nearbyint(double(units)), Limits::min(), Limits::max()));
}

}  // namespace

WorldPosition ToServer(Vec3 position) {
  return {ServerUnits(-position.x), ServerUnits(position.z), ServerUnits(position.y)};
}

// 16384 gives 90 - 90 = 0 degrees; -1 counts as 65535.
float ServerYaw(std::int32_t heading) { return float(heading & 0xFFFF) * DegreesInHeadingUnit - 90; }

Quat ServerRotation(std::int32_t heading) { return TurnAbout({0, 1, 0}, ServerYaw(heading)); }

}  // namespace orvessa
