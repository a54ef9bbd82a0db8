#pragma once

#include <array>
#include <cmath>
#include <optional>

#include "engine/math.h"
#include "runtime/errors.h"
#include "settings/base.h"

namespace orvessa {

// One side of a camera's view, in the engine's space. Inside is where normal · point + distance >= 0.
class RegionViewPlane {
 public:
  RegionViewPlane(double x, double y, double z, double distance) : normal(x, y, z), distance(distance) {
    if (!std::isfinite(distance) || !(std::abs(glm::dot(normal, normal) - 1) <= 1e-4))
      throw ArgumentError("Normalized view plane required");
  }
  explicit RegionViewPlane(const Plane& plane)
      : RegionViewPlane(plane.normal.x, plane.normal.y, plane.normal.z, plane.distance) {}

  // True when the whole box lies outside by more than the margin.
  bool Excludes(const glm::dvec3& min, const glm::dvec3& max, double margin) const {
    const glm::dvec3 farthest = glm::mix(min, max, glm::greaterThanEqual(normal, glm::dvec3(0)));
    return distance + glm::dot(normal, farthest) + margin < 0;
  }

 private:
  glm::dvec3 normal;
  double distance;
};

using RegionFrustum = std::array<RegionViewPlane, 6>;
// Without a frustum everything counts as seen.
using RegionView = std::optional<RegionFrustum>;

inline RegionFrustum ToRegionFrustum(const std::array<Plane, 6>& planes) {
  using P = RegionViewPlane;
  return {P(planes[0]), P(planes[1]), P(planes[2]), P(planes[3]), P(planes[4]), P(planes[5])};
}

}  // namespace orvessa
