#pragma once

#include "engine/ui/controls/image.h"
#include "windows/map/map_marker_layer.h"
#include "windows/map/world_mini_map.h"

namespace orvessa {

// The part of the active map around the player, for both forms of the radar.
class RadarLens {
 public:
  static constexpr double RadarPixels = 256;

  explicit RadarLens(const WorldMiniMap& map) : map(map), viewport(map.ActiveMap()) {}

  // `sourcePixels` is the width of the visible part in pixels of the map. Needs a player.
  void Center(double sourcePixels);
  WorldPosition Player() const { return player; }
  Sprite Picture() const;
  // Returns the point in a radar of this size; nullopt outside its disc.
  std::optional<Vec2> RadarPoint(WorldMapPoint server, float size) const;

 private:
  const WorldMiniMap& map;
  WorldMapViewport viewport;
  WorldPosition player;
};

// The small round map of the HUD. One pixel of the map is one pixel of the screen.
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
