#pragma once

#include <optional>

#include "windows/map/world_map_definition.h"

namespace orvessa {

class TeleportCatalog;

// Which part of the world map a frame shows. It never leaves the map, and fills the frame with the destinations when it
// is farthest away. Points are pixels of the map, unless they are said to be the frame's.
class TeleportMapCamera {
 public:
  static constexpr double Margin = 40, ClosestZoom = 4;

  struct Area {
    WorldMapPoint Middle() const { return {(low.x + high.x) / 2, (low.y + high.y) / 2}; }
    WorldMapPoint low, high;
  };
  // With room around them, or the whole map when none has a place on it.
  static Area DestinationArea(const TeleportCatalog& catalog);

  void SetArea(const Area& destinations) { area = destinations; }
  bool HasArea() const { return area.has_value(); }
  void Resize(double newWidth, double newHeight);
  // None: the middle of the destinations.
  void CenterOn(std::optional<WorldMapPoint> point);
  // What lies under the frame's point `focus` stays there.
  void ZoomTo(double wanted, WorldMapPoint focus);
  // From where the drag began.
  void Drag(WorldMapPoint centerBefore, WorldMapPoint way) {
    CenterOn(WorldMapPoint{centerBefore.x - way.x / Scale(), centerBefore.y - way.y / Scale()});
  }

  bool Ready() const { return area && width > 1 && height > 1; }
  double Zoom() const { return zoom; }
  double Scale() const;  // units of the frame for a pixel
  WorldMapPoint Center() const;
  // Where a point of the map, or its upper left corner, lies in the frame.
  WorldMapPoint Project(WorldMapPoint point) const;

 private:
  WorldMapPoint Clamped(WorldMapPoint point) const;

  std::optional<Area> area;
  std::optional<WorldMapPoint> center;
  double zoom = 1, width = 0, height = 0;
};

}  // namespace orvessa
