#pragma once

#include "engine/ui/controls/image.h"
#include "windows/map/map_marker_layer.h"
#include "windows/map/world_mini_map.h"

namespace orvessa {

// The piece of the active map around the player. Both forms of the radar look through one.
class RadarLens {
 public:
  static constexpr double RadarPixels = 256;

  explicit RadarLens(const WorldMiniMap& map) : map(map), viewport(map.ActiveMap()) {}

  // So many pixels of the map are seen across. There must be a player.
  void Center(double sourcePixels);
  WorldPosition Player() const { return player; }
  Sprite Picture() const;
  // In a radar of this size; none outside its disc.
  std::optional<Vec2> RadarPoint(WorldMapPoint server, float size) const;

 private:
  const WorldMiniMap& map;
  WorldMapViewport viewport;
  WorldPosition player;
};

// The small round map of the HUD. A pixel of the map is one of the screen.
class RadarView final : public Element {
 public:
  explicit RadarView(WorldMiniMap& map);

 private:
  void Tick();
  void Refresh();

  WorldMiniMap& map;
  RadarLens lens;
  Ref<ui::Image> image;
  Ref<MapMarkerLayer> markers;
  int ticks = 0;
  Subscription changes;
};

}  // namespace orvessa
