#pragma once

#include <optional>

#include "windows/map/world_map_definition.h"

namespace orvessa {

class TeleportCatalog;

// The part of the world map that is visible in a frame. It never leaves the map, and at the smallest zoom all
// destinations fill the frame. Points are pixels of the map unless stated otherwise.
class TeleportMapCamera {
 public:
  static constexpr double Margin = 40, ClosestZoom = 4;

  struct Area {
    WorldMapPoint Middle() const { return {(low.x + high.x) / 2, (low.y + high.y) / 2}; }
    WorldMapPoint low, high;
  };
  // Returns the area of all destinations with a margin, or the whole map when none has a place on it.
  static Area DestinationArea(const TeleportCatalog& catalog);

  void SetArea(const Area& destinations) { area = destinations; }
  bool HasArea() const { return area.has_value(); }
  void Resize(double newWidth, double newHeight);
  // Without a point, centers on the middle of the destinations.
  void CenterOn(std::optional<WorldMapPoint> point);
  // Zooms so that the place under the frame's point `focus` stays there.
  void ZoomTo(double wanted, WorldMapPoint focus);
  // Moves the map. `centerBefore` is the center when the drag began.
  void Drag(WorldMapPoint centerBefore, WorldMapPoint way) {
    CenterOn(WorldMapPoint{centerBefore.x - way.x / Scale(), centerBefore.y - way.y / Scale()});
  }

  bool Ready() const { return area && width > 1 && height > 1; }
  double Zoom() const { return zoom; }
  double Scale() const;  // frame units for each pixel of the map
  WorldMapPoint Center() const;
  // Returns the position of a map point in the frame.
  WorldMapPoint Project(WorldMapPoint point) const;

 private:
  WorldMapPoint Clamped(WorldMapPoint point) const;

  std::optional<Area> area;
  std::optional<WorldMapPoint> center;
  double zoom = 1, width = 0, height = 0;
};

}  // namespace orvessa
