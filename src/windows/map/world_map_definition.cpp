/*
 * Converts between server positions and map pixels, and decides which map covers a place. Select
 * takes the first match, so the order of the maps matters where they overlap. Contains combines
 * the height range, the bounds of the image and the outlines. WorldMapProjection goes through the
 * definition of the world, so both use the same constants.
 */
#include "windows/map/world_map_definition.h"

#include <algorithm>
#include <cmath>

#include "protocol/localization.h"

namespace orvessa {

bool WorldMapPoint::IsFinite() const { return std::isfinite(x) && std::isfinite(y); }

bool WorldMapArea::Contains(WorldMapPoint point, double z) const {
  if (z < minZ || z >= maxZ || points.size() < 3) return false;
  bool inside = false;
  // Starts with the last point, so that the edge that closes the outline is tested too.
  for (WorldMapPoint b = points.back(); const WorldMapPoint& a : points) {
    // Counts the edges that a ray towards larger x crosses; an odd number means inside. The test
    // of y skips horizontal edges, which also prevents a division by zero. For (5, 5) in a square
    // from 0 to 10, only the edge at x = 10 counts.
    if ((point.y < a.y) != (point.y < b.y) && point.x < a.x + (point.y - a.y) * (b.x - a.x) / (b.y - a.y))
      inside = !inside;
    b = a;
  }
  return inside;
}

WorldMapDefinition WorldMapDefinition::MeridelWorld() {
  using World = WorldMapProjection;
  constexpr double AnyHeight = 100000;
  return {.id = "world",
          .title = L::N("Мир Meridel"),
          .kind = "world",
          .resource = "MobileWorldMap/world",
          .width = World::Width,
          .height = World::Height,
          .originX = World::OriginX,
          .originY = World::OriginY,
          .scaleX = World::PixelsPerServerX,
          .scaleY = World::PixelsPerServerY,
          .minZ = -AnyHeight,
          .maxZ = AnyHeight};
}

const WorldMapDefinition* WorldMapDefinition::Select(std::span<const WorldMapDefinition> maps, WorldMapPoint point,
                                                     double z) {
  const auto found = std::ranges::find_if(maps, [&](const auto& map) { return map.Contains(point, z); });
  return found == maps.end() ? nullptr : &*found;
}

std::string WorldMapDefinition::Title() const {
  return L::Language() == "en" && !englishTitle.empty() ? englishTitle : L::T(title);
}

// ToServer divides by the scales, so they must be positive. The comparison of heights rules out an
// empty range.
bool WorldMapDefinition::Valid() const {
  const auto isSide = [](int side) { return side >= 1 && side <= LargestSide; };
  const auto isFinite = [](double value) { return std::isfinite(value); };
  return !id.empty() && isSide(width) && isSide(height) &&
         std::ranges::all_of(std::array{originX, originY, scaleX, scaleY, minZ, maxZ}, isFinite) && scaleX > 0 &&
         scaleY > 0 && minZ < maxZ;
}

WorldMapPoint WorldMapDefinition::ToMap(WorldMapPoint server) const {
  // On the world map, server (0, 0) becomes pixel (656, 1312), since 131072 * 41 / 8192 = 656.
  return {(server.x - originX) * scaleX, (server.y - originY) * scaleY};
}

std::optional<WorldMapPoint> WorldMapDefinition::ToServer(WorldMapPoint pixel) const {
  // Written as a negation so that NaN is rejected as well. The right and bottom edges are outside:
  // x = 1804 is no pixel of the world.
  if (!(pixel.x >= 0 && pixel.y >= 0 && pixel.x < width && pixel.y < height)) return std::nullopt;
  return WorldMapPoint{pixel.x / scaleX + originX, pixel.y / scaleY + originY};
}

bool WorldMapDefinition::Contains(WorldMapPoint point, double z) const {
  if (!ShowsHeight(z) || !ToServer(ToMap(point))) return false;
  // A map without outlines covers its whole image, except a town, which then covers nothing.
  if (polygons.empty()) return !IsTown();
  return std::ranges::any_of(polygons, [&](const WorldMapArea& area) { return area.Contains(point, z); });
}

WorldMapPoint WorldMapProjection::ToMap(WorldMapPoint server) {
  return WorldMapDefinition::MeridelWorld().ToMap(server);
}

std::optional<WorldMapPoint> WorldMapProjection::ToServer(WorldMapPoint pixel) {
  return WorldMapDefinition::MeridelWorld().ToServer(pixel);
}

}  // namespace orvessa
