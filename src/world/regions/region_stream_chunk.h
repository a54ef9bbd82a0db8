#pragma once

#include <string>
#include <vector>

#include "content/cache/ui_blob.h"
#include "world/regions/region_view_plane.h"

namespace orvessa {

using ChunkIds = std::vector<std::string>;

// One part of a region: its geometry file, and its box in the engine's space.
struct RegionStreamChunk {
  static constexpr double WorldBottom = -163.84;

  std::string id;
  ProfileMipFile geometry;
  Vec3 origin{};
  glm::dvec3 min{}, max{};

  // The flat sheet that closes the world from below: nobody ever sees it.
  bool WorldBottomPlane() const;
  bool Visible(const RegionFrustum& planes, double margin) const;
  // Without regard to height; 0 above or below it.
  double DistanceSquared(double x, double z) const;
  // From (x, z) to the middle of its box.
  glm::dvec2 OffsetFrom(double x, double z) const { return {(min.x + max.x) / 2 - x, (min.z + max.z) / 2 - z}; }
  // Whether somebody who walks so far from `from` comes within `margin` of it, at about its height. A direction
  // without a length leads nowhere.
  bool OnPath(Vec3 from, Vec2 direction, double reach, double margin) const;
};

// Both ends, and the edges of the box, count.
bool SegmentTouchesBounds(glm::dvec2 from, glm::dvec2 to, glm::dvec2 min, glm::dvec2 max);

}  // namespace orvessa
