#pragma once

#include "windows/map/radar_view.h"

namespace engine::gui {
class Gui;
}

namespace orvessa {

// Radar and full map in immediate mode, for when their elements cannot be built. Call from OnGui.
class MapFallback {
 public:
  explicit MapFallback(WorldMiniMap& map) : map(map), lens(map) {}

  // Returns the radar's square within a safe area.
  static Rect PreviewLayout(const Rect& safeArea);
  // Returns true when the player asks for the full map.
  bool DrawPreview(gui::Gui& gui, const Rect& rect);
  void DrawFullAtlas(gui::Gui& gui, const Rect& rect);

 private:
  void DrawMap(gui::Gui& gui, const Rect& rect);
  void DrawPeople();

  WorldMiniMap& map;
  RadarLens lens;
};

}  // namespace orvessa
