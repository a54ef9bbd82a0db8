/*
 * Draws the map around the player on the HUD, with its markers. RadarView refreshes on a timer,
 * after a change of its geometry and when the map raises Changed. Each refresh calls
 * RadarLens::Center first, because Picture and RadarPoint read the viewport that it sets.
 */
#include "windows/map/radar_view.h"

#include "engine/engine.h"
#include "ui/toolkit/toolkit_ui.h"
#include "windows/map/map_marks.h"

namespace orvessa {
namespace {

constexpr double TickSeconds = 0.25;
constexpr int SlowFrameRate = 30;  // up to this limit, or without one, every second tick is skipped
constexpr float ArrowSize = 22;

}  // namespace

// The viewport is 256 units wide, so 100 source pixels give a zoom of 2.56. A width of zero or
// less falls back to 256 pixels, which is a zoom of 1.
void RadarLens::Center(double sourcePixels) {
  constexpr double Fewest = 32, Most = 1024;
  player = map.MapPosition(*map.Player());
  viewport.SetMap(map.ActiveMap());
  viewport.FollowPlayer(MapPointOf(player), RadarPixels, RadarPixels,
                        sourcePixels > 0 ? std::clamp(sourcePixels, Fewest, Most) : RadarPixels);
}

Sprite RadarLens::Picture() const { return PictureInSight(map.Overview(), viewport); }

std::optional<Vec2> RadarLens::RadarPoint(WorldMapPoint server, float size) const {
  // Compared with the squared distance from the middle, as a share of the width: the disc reaches
  // about 0.48, just short of the edge at 0.5. In a radar of size 200, a view point (192, 128) has
  // the share (0.75, 0.5) and the squared distance 0.0625, and lands at (150, 100).
  constexpr float SquaredReach = 0.23f;
  const std::optional<WorldMapPoint> seen = viewport.Screen(server);
  if (!seen) return std::nullopt;
  const Vec2 share = ViewPoint(*seen) / float(RadarPixels), off = share - 0.5f;
  return glm::dot(off, off) > SquaredReach ? std::nullopt : std::optional(share * size);
}

RadarView::RadarView(WorldMiniMap& shown)
    : map(shown),
      lens(shown),
      image(ToolkitUI::Ignored(Add<ui::Image>(Sprite{}, ui::Image::Fit::Stretch))),
      markers(Add<MapMarkerLayer>(ArrowSize)),
      changes(shown.Changed.Subscribe([this] { Refresh(); })) {
  SetName("radar-viewport");
  AddClass("map");
  image->AddClass("radar-image");
  ToolkitUI::Ignored(ToolkitUI::Text(*this, "N", "radar-north"));
  map.radar.root = *this;
  On<GeometryChanged>([this] { Refresh(); });
  Every(TickSeconds, [this] { Tick(); });
}

void RadarView::Tick() {
  // At a low frame rate the radar is thus refreshed every half second instead of every quarter.
  if (++ticks % 2 == 0 || Engine::Current().targetFrameRate > SlowFrameRate) Refresh();
}

void RadarView::Refresh() {
  if (!IsVisible() || !map.Active() || map.AtlasVisible()) return;
  const Rect content = ContentRect();
  if (content.IsEmpty()) return;
  lens.Center(ToPanel(content).width * PanelScale());
  image->SetSprite(lens.Picture());
  FillMarkerLayer(*markers, map, lens.Player(), [&](WorldMapPoint at) { return lens.RadarPoint(at, content.width); });
}

}  // namespace orvessa
