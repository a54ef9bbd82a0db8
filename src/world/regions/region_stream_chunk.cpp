/*
 * Tests a chunk's box against a view, a point and a walked path, mostly to decide what to stream.
 */
#include "world/regions/region_stream_chunk.h"

#include <algorithm>

namespace orvessa {
namespace {

constexpr double ThickestSheet = 0.01, HighestSheet = -163.83;
constexpr double PathBelow = 48, PathAbove = 96, ShortestDirection = 1e-4;

}  // namespace

bool RegionStreamChunk::WorldBottomPlane() const { return max.y - min.y < ThickestSheet && max.y <= HighestSheet; }

bool RegionStreamChunk::Visible(const RegionFrustum& planes, double margin) const {
  // One plane that excludes the box is enough to hide it.
  return std::ranges::none_of(planes, [&](const RegionViewPlane& plane) { return plane.Excludes(min, max, margin); });
}

double RegionStreamChunk::DistanceSquared(double x, double z) const {
  // The clamp finds the nearest point of the box: for x = 15 and a box from 0 to 10, dx is 5.
  const double dx = x - std::clamp(x, min.x, max.x), dz = z - std::clamp(z, min.z, max.z);
  return dx * dx + dz * dz;
}

bool RegionStreamChunk::OnPath(Vec3 from, Vec2 direction, double reach, double margin) const {
  const double length = glm::length(glm::dvec2(direction));
  // The length is tested before it divides below.
  if (length <= ShortestDirection || max.y < from.y - PathBelow || min.y > from.y + PathAbove) return false;
  const glm::dvec2 start(from.x, from.z);
  return SegmentTouchesBounds(start, start + glm::dvec2(direction) / length * reach, glm::dvec2(min.x, min.z) - margin,
                              glm::dvec2(max.x, max.z) + margin);
}

bool SegmentTouchesBounds(glm::dvec2 from, glm::dvec2 to, glm::dvec2 min, glm::dvec2 max) {
  double first = 0, last = 1;
  for (int axis = 0; axis < 2; ++axis) {
    const double delta = to[axis] - from[axis];
    // Movement along this axis is too small to divide by, so the start must already lie between
    // the edges.
    if (std::abs(delta) < 1e-9) {
      if (from[axis] < min[axis] || from[axis] > max[axis]) return false;
      continue;
    }
    const double atMin = (min[axis] - from[axis]) / delta, atMax = (max[axis] - from[axis]) / delta;
    // Keeps the share of the segment inside both ranges: from 0 to 10, a box from 4 to 6 gives 0.4
    // to 0.6. Sorting the pair allows backward movement.
    first = std::max(first, std::min(atMin, atMax));
    last = std::min(last, std::max(atMin, atMax));
  }
  return last >= first;
}

}  // namespace orvessa
