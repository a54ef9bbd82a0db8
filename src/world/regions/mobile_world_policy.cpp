/*
 * Numbers directions by angle in eight equal sectors, and holds a viewed sector until the view
 * clearly leaves it.
 */
#include "world/regions/mobile_world_policy.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr double ShortestForwardSquared = 1e-6, KeptFromMiddle = 0.75;

double InSectors(double x, double z) {
  return (std::atan2(z, x) + std::numbers::pi) * MobileWorldPolicy::Sectors / (2 * std::numbers::pi);
}

}  // namespace

int MobileWorldPolicy::Sector(double x, double z) {
  if (!std::isfinite(x) || !std::isfinite(z)) throw runtime::ArgumentError("Finite sector direction required");
  // For (-1, 0) atan2 gives π, hence 8, which the clamp puts into sector 7.
  return std::clamp(runtime::TruncateTo<int>(InSectors(x, z)), 0, Sectors - 1);
}

int MobileWorldPolicy::ObserveView(int current, double forwardX, double forwardZ) {
  if (!std::isfinite(forwardX) || !std::isfinite(forwardZ)) return current;
  if (forwardX * forwardX + forwardZ * forwardZ < ShortestForwardSquared) return current;
  // The remainder wraps around the circle: from sector 0, a view at 7.9 is -0.6 from the middle
  // and stays.
  const double fromMiddle = std::remainder(InSectors(forwardX, forwardZ) - (current + 0.5), Sectors);
  return current != NoSector && std::abs(fromMiddle) <= KeptFromMiddle ? current : Sector(forwardX, forwardZ);
}

}  // namespace orvessa
