#pragma once

#include <optional>
#include <span>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// Where one swims: the boxes of the built-in table "Mobile/WaterZones". Without that table there is no water.
// Process-wide. The first call loads; after Preload any thread may ask.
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
  // The nearest surface that a ray meets from above.
  static std::optional<Vec3> Raycast(const Ray& ray, float maxDistance);
};

}  // namespace orvessa
