#pragma once

#include <cmath>
#include <optional>
#include <string_view>

#include "engine/math.h"

namespace orvessa {

// Tests which triangles of the world are ground: all except walls. Terrain may be steeper than buildings.
struct WorldGroundProbeTriangle {
  static constexpr float WallNormalY = 0.1f, TerrainWallNormalY = 0.02f, ShortestNormal = 0.00001f;
  static constexpr std::string_view TerrainMeshPrefix = "Terrain_";

  static bool GroundEligible(float normalY, float normalLength, bool terrain) {
    return normalLength >= ShortestNormal &&
           std::abs(normalY) / normalLength >= (terrain ? TerrainWallNormalY : WallNormalY);
  }
  static bool TerrainMesh(std::string_view name) { return name.starts_with(TerrainMeshPrefix); }

  // Returns the distance along the ray, in lengths of its direction. A hit on an edge counts for both triangles.
  static std::optional<double> Intersect(glm::dvec3 origin, glm::dvec3 direction, glm::dvec3 a, glm::dvec3 b,
                                         glm::dvec3 c, double maximum) {
    constexpr double Flattest = 1e-12, Edge = 1e-7;
    const glm::dvec3 ab = b - a, ac = c - a, p = glm::cross(direction, ac);
    const double determinant = glm::dot(ab, p);
    if (!(std::abs(determinant) >= Flattest) || !std::isfinite(determinant)) return {};
    const glm::dvec3 from = origin - a, q = glm::cross(from, ab);
    const double u = glm::dot(from, p) / determinant, v = glm::dot(direction, q) / determinant;
    if (!(u >= -Edge && u <= 1 + Edge && v >= -Edge && u + v <= 1 + Edge)) return {};
    const double distance = glm::dot(ac, q) / determinant;
    return distance >= 0 && distance <= maximum ? std::optional(distance) : std::nullopt;
  }
};

}  // namespace orvessa
