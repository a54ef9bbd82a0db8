#pragma once

#include <string>
#include <vector>

#include "content/cache/delivered_file.h"
#include "world/regions/region_view_plane.h"

namespace orvessa {

using ChunkIds = std::vector<std::string>;

// One part of a region: its geometry file, and its box in the engine's space.
struct RegionStreamChunk {
  static constexpr double WorldBottom = -163.84;

  std::string id;
  DeclaredFile geometry;
  Vec3 origin{};
  glm::dvec3 min{}, max{};

  // The flat sheet that closes the world from below: nobody ever sees it.
  bool WorldBottomPlane() const;
  bool Visible(const RegionFrustum& planes, double margin) const;
  // Horizontal distance, squared; 0 above or below the box.
  double DistanceSquared(double x, double z) const;
  // Vector from (x, z) to the middle of the box.
  glm::dvec2 OffsetFrom(double x, double z) const { return {(min.x + max.x) / 2 - x, (min.z + max.z) / 2 - z}; }
  // True when somebody who walks `reach` metres from `from` comes within `margin` of the box, at about its height. A
  // zero direction leads nowhere.
  bool OnPath(Vec3 from, Vec2 direction, double reach, double margin) const;
};

// Both end points and the edges of the box are included.
bool SegmentTouchesBounds(glm::dvec2 from, glm::dvec2 to, glm::dvec2 min, glm::dvec2 max);

}  // namespace orvessa
