/*
 * Classifies shelter with rays against the nearby ground chunks. A ray upwards finds the lowest
 * roof; none means open sky, and a very high one counts as indoors at once. Under a lower roof,
 * rays in eight level directions look for walls.
 */
#include "world/weather/roof_probe.h"

#include <array>

#include "world/ground/world_surface_chunk.h"

namespace orvessa {
namespace {

constexpr float RoofProbeHeight = 45, UpwardReach = 65, HeadHeight = 2.2f, DeepRoof = 12, WallReach = 10,
                ChestHeight = 1.4f;
constexpr int WallsForIndoors = 5;
constexpr float Slant = 0.70710678f;
constexpr std::array<Vec3, 8> WallDirections{{{1, 0, 0},
                                              {-1, 0, 0},
                                              {0, 0, 1},
                                              {0, 0, -1},
                                              {Slant, 0, Slant},
                                              {-Slant, 0, Slant},
                                              {Slant, 0, -Slant},
                                              {-Slant, 0, -Slant}}};

std::optional<float> Nearest(WorldSurfaceChunk::List chunks, const Ray& ray, float reach) {
  std::optional<float> nearest;
  for (WorldSurfaceChunk* chunk : chunks) {
    // Each hit becomes the reach for the remaining chunks, so a later hit can only be a nearer
    // one.
    if (const std::optional<Hit> hit = chunk->Raycast(ray, nearest.value_or(reach))) nearest = hit->distance;
  }
  return nearest;
}

}  // namespace

Roof ProbeRoof(Vec3 feet) {
  constexpr Vec3 Up{0, 1, 0};
  const WorldSurfaceChunk::List chunks = WorldSurfaceChunk::GroundCandidates(feet, false);
  // Rays hit surfaces from both sides, so the ray from below finds the lowest surface that a ray from above would hit.
  static_assert(UpwardReach >= RoofProbeHeight - HeadHeight);
  const std::optional<float> roof = Nearest(chunks, {feet + Up * HeadHeight, Up}, UpwardReach);
  if (!roof) return Roof::None;
  // Measured from head height, so the roof is more than 14.2 metres above the feet.
  if (*roof > DeepRoof) return Roof::Indoors;
  int walls = 0;
  for (const Vec3& direction : WallDirections) {
    // The count rises only on a hit, and the fifth wall ends the search; four walls leave the roof
    // with open sides.
    if (Nearest(chunks, {feet + Up * ChestHeight, direction}, WallReach) && ++walls == WallsForIndoors)
      return Roof::Indoors;
  }
  return Roof::OpenSides;
}

}  // namespace orvessa
