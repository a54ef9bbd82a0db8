/*
 * Computes which part of the world map a frame shows and converts map points to frame positions.
 * The scale comes from the frame size, the destination area and the zoom, so SetArea() and
 * Resize() must come before Scale(), Center() or Project(). The wanted center is stored, and
 * Center() clamps it again at each call, because a new size or zoom changes the allowed range.
 */
#include "activities/teleports/teleport_map_camera.h"

#include <algorithm>

#include "data/tables/teleport_catalog.h"

namespace orvessa {
namespace {

using Map = WorldMapProjection;

// Keeps `middle` at least `half` away from both edges of the map.
double Within(double middle, double half, double size) {
  // With size 100 and half 30 the range is 30 to 70. A map smaller than the view is centered
  // instead, which also keeps the bounds of clamp in order.
  return half * 2 >= size ? size / 2 : std::clamp(middle, half, size - half);
}

}  // namespace

TeleportMapCamera::Area TeleportMapCamera::DestinationArea(const TeleportCatalog& catalog) {
  std::optional<Area> found;
  for (const TeleportGroup& group : catalog.Groups()) {
    for (const TeleportDestination& place : group.entries) {
      if (!place.HasPoint()) continue;
      const WorldMapPoint at = Map::ToMap({double(place.x), double(place.y)});
      if (!found) found = {at, at};
      found->low = {std::min(found->low.x, at.x), std::min(found->low.y, at.y)};
      found->high = {std::max(found->high.x, at.x), std::max(found->high.y, at.y)};
    }
  }
  if (!found) return {{0, 0}, {Map::Width, Map::Height}};
  return {
      {std::max(0.0, found->low.x - Margin), std::max(0.0, found->low.y - Margin)},
      {std::min<double>(Map::Width, found->high.x + Margin), std::min<double>(Map::Height, found->high.y + Margin)}};
}

double TeleportMapCamera::Scale() const {
  // The largest ratio wins, so no side of the frame stays empty. A 400 by 300 frame over a 200 by
  // 100 area gives 2 and 3; 3 is used, and part of the area's width lies outside the frame.
  const double fit = std::max({width / (area->high.x - area->low.x), height / (area->high.y - area->low.y),
                               width / Map::Width, height / Map::Height});
  return fit * zoom;
}

WorldMapPoint TeleportMapCamera::Clamped(WorldMapPoint point) const {
  return {Within(point.x, width / 2 / Scale(), Map::Width), Within(point.y, height / 2 / Scale(), Map::Height)};
}

WorldMapPoint TeleportMapCamera::Center() const { return Clamped(center.value_or(area->Middle())); }

WorldMapPoint TeleportMapCamera::Project(WorldMapPoint point) const {
  const WorldMapPoint middle = Center();
  return {width / 2 + (point.x - middle.x) * Scale(), height / 2 + (point.y - middle.y) * Scale()};
}

void TeleportMapCamera::Resize(double newWidth, double newHeight) {
  width = newWidth;
  height = newHeight;
}

void TeleportMapCamera::CenterOn(std::optional<WorldMapPoint> point) {
  // Without an area or a size there is no scale to clamp with, so the point is kept as it is until
  // Center() is asked.
  center = point && Ready() ? Clamped(*point) : point;
}

void TeleportMapCamera::ZoomTo(double wanted, WorldMapPoint focus) {
  wanted = std::clamp(wanted, 1.0, ClosestZoom);
  if (!Ready() || wanted == zoom) return;
  const WorldMapPoint middle = Center(), aside{focus.x - width / 2, focus.y - height / 2};
  const double before = Scale();
  zoom = wanted;
  const double after = Scale();
  // Solves for the center that keeps the focused map point in place. With the focus 100 units
  // right of the middle and the scale going from 1 to 2, the center moves right by 100 - 50 = 50
  // pixels.
  CenterOn(WorldMapPoint{middle.x + aside.x / before - aside.x / after, middle.y + aside.y / before - aside.y / after});
}

}  // namespace orvessa
