#pragma once

#include <array>
#include <vector>

#include "modelling/base.h"

namespace modelling {

/// The one or two bones that move a point.
struct Binding {
  int bone = 0, other = 0;
  float otherShare = 0;
};

struct Corner {
  Vec3 position, color;
  Vec2 uv;
  Binding binding;
};

enum class Surface { Matt, Glowing, Textured };

/// A flat triangle, seen only from the side that cross(b - a, c - a) points to.
struct Facet {
  std::array<Corner, 3> corners;
  Vec3 normal;
  Surface surface = Surface::Matt;

  Vec3 Center() const { return (corners[0].position + corners[1].position + corners[2].position) / 3.0f; }
};

using Shape = std::vector<Facet>;

/// Adds a copy of `part`, standing at `place`.
inline void Put(Shape& whole, const Shape& part, const Pose& place = {}) {
  for (Facet facet : part) {
    for (Corner& corner : facet.corners) corner.position = place(corner.position);
    facet.normal = glm::normalize(place.rotation * (facet.normal / place.scale));
    whole.push_back(facet);
  }
}

}  // namespace modelling
