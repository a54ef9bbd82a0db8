#pragma once

#include "windows/map/world_map_definition.h"

namespace orvessa {

// The camera of a map view. It always keeps the map in view, does nothing until it has a size, and ignores numbers that
// are not finite.
class WorldMapViewport {
 public:
  static constexpr double ClosestZoom = 2;

  // The map must outlive its use here. Throws ArgumentError if it is not valid.
  explicit WorldMapViewport(const WorldMapDefinition& first) { SetMap(first); }
  void SetMap(const WorldMapDefinition& next);
  void Resize(double newWidth, double newHeight);

  void FitWorld();
  void Restore(WorldMapPoint mapCenter, double newZoom);
  // These two take the server's units. The first also zooms in as far as possible.
  void CenterPlayer(WorldMapPoint server) { Restore(map->ToMap(server), MaximumZoom()); }
  void Follow(WorldMapPoint server) { Restore(map->ToMap(server), zoom); }
  // These two take the view's units.
  void Pan(WorldMapPoint drag) { Restore({center.x - drag.x / zoom, center.y - drag.y / zoom}, zoom); }
  void Scale(double factor, WorldMapPoint about);
  // For the radar: `sourcePixels` of the map fill the shorter side, without a limit for the zoom. Returns true when the
  // view has changed.
  bool FollowPlayer(WorldMapPoint server, double newWidth, double newHeight, double sourcePixels);

  // Converts a point of the view to the server's units; nullopt beside the map.
  std::optional<WorldMapPoint> Hit(WorldMapPoint view) const;
  // Convert a point of the server to the view. Screen returns only points that are in sight.
  WorldMapPoint Project(WorldMapPoint server) const;
  std::optional<WorldMapPoint> Screen(WorldMapPoint server) const;

  const WorldMapDefinition& Map() const { return *map; }
  bool Ready() const { return width > 0 && height > 0; }
  double Width() const { return width; }
  double Height() const { return height; }
  WorldMapPoint Center() const { return center; }  // in pixels of the map
  double Zoom() const { return zoom; }             // units of the view per pixel of the map
  double CoverZoom() const;
  double MaximumZoom() const;
  // Position of the map's upper left corner in the view.
  double Left() const { return width / 2 - center.x * zoom; }
  double Top() const { return height / 2 - center.y * zoom; }

 private:
  WorldMapPoint Middle() const { return {map->width / 2.0, map->height / 2.0}; }
  void ClampCenter();

  const WorldMapDefinition* map = nullptr;
  WorldMapPoint center;
  double zoom = 1, width = 0, height = 0;
};

}  // namespace orvessa
