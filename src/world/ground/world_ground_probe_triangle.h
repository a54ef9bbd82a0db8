#pragma once

#include <cmath>
#include <string_view>

namespace orvessa {

// Which triangles of the world are ground: all but the walls. Terrain may be steeper than what is built on it.
struct WorldGroundProbeTriangle {
  static constexpr float WallNormalY = 0.1f, TerrainWallNormalY = 0.02f, ShortestNormal = 0.00001f;
  static constexpr std::string_view TerrainMeshPrefix = "Terrain_";

  static bool GroundEligible(float normalY, float normalLength, bool terrain) {
    return normalLength >= ShortestNormal &&
           std::abs(normalY) / normalLength >= (terrain ? TerrainWallNormalY : WallNormalY);
  }
  static bool TerrainMesh(std::string_view name) { return name.starts_with(TerrainMeshPrefix); }
};

}  // namespace orvessa
