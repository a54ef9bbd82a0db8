#pragma once

#include <optional>
#include <span>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// Areas of water: the boxes of the built-in table "Mobile/WaterZones". Without that table there is no water.
// Process-wide. The first call loads the table; after Preload any thread may use it.
class WaterZones {
 public:
  // In the server's units. Its top is the surface.
  struct Box {
    int minX, minY, maxX, maxY, minZ, maxZ;
  };

  static void Preload() { Boxes(); }
  static std::span<const Box> Boxes();
  // The height of the lowest surface whose water holds the point, which may be up to `above` metres above it.
  static std::optional<float> Surface(Vec3 point, float above = 0);
  // Returns the nearest point where a ray meets a surface from above.
  static std::optional<Vec3> Raycast(const Ray& ray, float maxDistance);
};

}  // namespace orvessa
