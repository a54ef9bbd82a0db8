/*
 * Keeps a center in map pixels and a zoom, from which all conversions follow. Most changes go
 * through Restore, which limits first the zoom and then the center, because the space the center
 * may use depends on the zoom. FollowPlayer sets the fields directly to avoid the zoom limits, but
 * still clamps the center.
 */
#include "windows/map/world_map_viewport.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "runtime/errors.h"

namespace orvessa {
namespace {

bool IsPositive(double value) { return std::isfinite(value) && value > 0; }

}  // namespace

void WorldMapViewport::SetMap(const WorldMapDefinition& next) {
  if (!next.Valid()) throw ArgumentError("Invalid map projection", "map");
  if (map == &next) return;
  map = &next;
  // Restore does nothing before the view has a size, so the center is moved to the new map here.
  center = Middle();
  Restore(center, MaximumZoom());
}

void WorldMapViewport::Resize(double newWidth, double newHeight) {
  if (!IsPositive(newWidth) || !IsPositive(newHeight)) return;
  width = newWidth;
  height = newHeight;
  Restore(center, zoom);
}

// The larger ratio fills both directions. A view of 902x656 on the world map of 1804x2624 gives
// 0.5 and 0.25, so 0.5. MaximumZoom is at least this value, which keeps the limits in order for
// std::clamp.
double WorldMapViewport::CoverZoom() const { return std::max(width / map->width, height / map->height); }
double WorldMapViewport::MaximumZoom() const { return std::max(CoverZoom(), ClosestZoom); }

void WorldMapViewport::FitWorld() { Restore(Middle(), CoverZoom()); }

void WorldMapViewport::Restore(WorldMapPoint mapCenter, double newZoom) {
  if (!Ready() || !mapCenter.IsFinite() || !std::isfinite(newZoom)) return;
  center = mapCenter;
  zoom = std::clamp(newZoom, CoverZoom(), MaximumZoom());
  ClampCenter();
}

void WorldMapViewport::Scale(double factor, WorldMapPoint about) {
  if (!Ready() || !IsPositive(factor)) return;
  const double next = std::clamp(zoom * factor, CoverZoom(), MaximumZoom()), shift = 1 / zoom - 1 / next;
  // Keeps the map point under `about` in place. In a view 400 wide, zooming from 1 to 2 about x =
  // 300 moves the center by 100 * 0.5 = 50 pixels.
  Restore({center.x + (about.x - width / 2) * shift, center.y + (about.y - height / 2) * shift}, next);
}

bool WorldMapViewport::FollowPlayer(WorldMapPoint server, double newWidth, double newHeight, double sourcePixels) {
  const WorldMapPoint pixel = map->ToMap(server);
  if (!IsPositive(newWidth) || !IsPositive(newHeight) || !IsPositive(sourcePixels) || !pixel.IsFinite()) return false;
  const auto before = std::tuple(center, zoom, width, height);
  center = pixel;
  width = newWidth;
  height = newHeight;
  zoom = std::min(width, height) / sourcePixels;
  ClampCenter();
  // Compares the clamped result, so walking at the edge of the map may count as no change.
  return before != std::tuple(center, zoom, width, height);
}

std::optional<WorldMapPoint> WorldMapViewport::Hit(WorldMapPoint view) const {
  if (!(view.x >= 0 && view.x < width && view.y >= 0 && view.y < height)) return std::nullopt;
  return map->ToServer({(view.x - Left()) / zoom, (view.y - Top()) / zoom});
}

WorldMapPoint WorldMapViewport::Project(WorldMapPoint server) const {
  const WorldMapPoint pixel = map->ToMap(server);
  return {pixel.x * zoom + Left(), pixel.y * zoom + Top()};
}

std::optional<WorldMapPoint> WorldMapViewport::Screen(WorldMapPoint server) const {
  const WorldMapPoint view = Project(server);
  const bool inSight = view.x >= 0 && view.x <= width && view.y >= 0 && view.y <= height;
  // A point can be within the view and still beside the map, if the map does not fill the view;
  // the second conversion excludes it.
  return Ready() && inSight && map->ToServer(map->ToMap(server)) ? std::optional(view) : std::nullopt;
}

void WorldMapViewport::ClampCenter() {
  const auto clamp = [this](double at, double view, double side) {
    const double half = view / zoom / 2;
    // If the view is as large as the map or larger, the map is centered. Otherwise the view stops
    // at the edges: 256 units at zoom 1 on a side of 1804 keep the center between 128 and 1676.
    return half >= side / 2 ? side / 2 : std::clamp(at, half, side - half);
  };
  center = {clamp(center.x, width, map->width), clamp(center.y, height, map->height)};
}

}  // namespace orvessa
