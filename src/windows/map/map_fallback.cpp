/*
 * Draws the radar and the full map directly, call by call, from the same WorldMiniMap that their
 * elements use. DrawPreview paints the radar through the lens and reports a wish to open the full
 * map. DrawFullAtlas fits the atlas to the rectangle, paints picture and people, and then turns
 * input into a stop or a new destination. Both stamp their view's `drawnAt` before they draw.
 */
#include "windows/map/map_fallback.h"

#include "engine/gui/gui.h"
#include "protocol/localization.h"
#include "state/party/party_store.h"
#include "ui/toolkit/mobile_ui_theme.h"
#include "windows/map/map_marks.h"

namespace orvessa {
namespace {

using Theme = MobileUITheme;

constexpr Color Gold{0.86f, 0.7f, 0.38f, 1}, PartyColor{0.35f, 0.95f, 0.45f, 1}, OtherColor{0.4f, 0.7f, 1, 1};

Rect Around(Vec2 center, float side) { return {center.x - side / 2, center.y - side / 2, side, side}; }

}  // namespace

Rect MapFallback::PreviewLayout(const Rect& safeArea) {
  // A safe height of 350 gives a side of 90; 300 gives the minimum of 64, and 400 the maximum of
  // 132. Heights below 220 get 32.
  const float side = safeArea.height < 220 ? 32 : std::clamp(safeArea.height - 260, 64.0f, 132.0f);
  return {safeArea.MaxX() - side - 12, safeArea.y + 54, side, side};
}

bool MapFallback::DrawPreview(gui::Gui& gui, const Rect& rect) {
  constexpr float RoomForButton = 90;
  DrawMap(gui, rect);
  // The tap is read in its own statement, so that the short-circuit below cannot skip it. The plus
  // button appears only on radars wider than 90, so a side of 64 relies on the tap alone.
  const bool tapped = gui.Tap(rect).has_value();
  return (rect.width > RoomForButton &&
          Theme::IconButton({rect.MaxX() - 27, rect.MaxY() - 27, 25, 25}, "plus", true)) ||
         tapped;
}

void MapFallback::DrawMap(gui::Gui& gui, const Rect& rect) {
  map.radar.drawnAt = map.Now();
  // The lens is centred first, because the picture, the marks and the player's arrow are all read
  // through it.
  lens.Center(RadarLens::RadarPixels);
  const Rect inner = Around(rect.Center(), rect.width - 6);
  Theme::Rounded(rect, {0.025f, 0.027f, 0.024f, 0.8f}, rect.width / 2);
  if (map.Overview()) gui.Picture(inner, lens.Picture(), {.radius = inner.width / 2});
  Theme::Rounded(rect, Gold, rect.width / 2, 0.8f);

  // The projected points are relative to the inner square, hence the added `inner.Position()`
  // below.
  const auto project = [&](WorldMapPoint server) { return lens.RadarPoint(server, inner.width); };
  ForEachMapMark(map, project, [&](const MapMark& mark) {
    const Vec2 at = inner.Position() + mark.point;
    if (mark.kind == MapMarkerKind::Party) return Theme::Fill(Around(at, 5), PartyColor);
    // Objectives get no square here; only people are drawn.
    if (mark.kind != MapMarkerKind::Objective)
      Theme::Fill(Around(at, 4), mark.kind == MapMarkerKind::Npc ? Gold : OtherColor);
  });
  if (const std::optional<Vec2> own = project(MapPointOf(lens.Player())); own && !map.Player()->dead) {
    const auto turned = gui.Turn(inner.Position() + *own, map.ArrowAngle());
    Theme::Icon(Around(inner.Position() + *own, 12), "arrow");
  }
  Theme::Skin({rect.Center().x - 10, rect.y - 6, 20, 18}, "button");
  Theme::Text({rect.Center().x - 5, rect.y - 5, 15, 18}, "N");
}

void MapFallback::DrawFullAtlas(gui::Gui& gui, const Rect& rect) {
  map.atlas.drawnAt = map.Now();
  map.ResizeAtlas(rect.width, rect.height);
  {
    const auto clipped = gui.Clip(rect);
    if (map.Overview())
      gui.Picture({0, 0, rect.width, rect.height}, PictureInSight(map.Overview(), map.AtlasViewport()));
    DrawPeople();
  }
  const std::optional<Vec2> tap = gui.Tap(rect);
  const bool walking = map.destination.Point().has_value();
  // The button is asked before the tap is used, so a press on it stops the walk instead of
  // choosing a new point.
  if (walking && Theme::Button({rect.x + 8, rect.MaxY() - 44, 100, 36}, L::T("Стоп")))
    map.StopAtlasMovement();
  else if (tap)
    map.SelectAtlasPoint({tap->x, tap->y});
  // While walking, the text starts at 116: the button's 100 and a gap of 8 on both sides.
  Theme::Text({rect.x + (walking ? 116 : 8), rect.MaxY() - 40, std::max(40.0f, rect.width - 124), 32},
              map.AtlasStatus(), true);
}

// Shows the party and the player, but no other actors or objectives. `map.Player()` must not be
// null here.
void MapFallback::DrawPeople() {
  const WorldMapViewport& view = map.AtlasViewport();
  for (const auto& [id, member] : *map.Stores().party.Members()) {
    const std::optional<WorldPosition> place = map.PartyMemberPosition(member);
    const std::optional<WorldMapPoint> at = place ? view.Screen(MapPointOf(*place)) : std::nullopt;
    if (!at) continue;
    Theme::Fill(Around(ViewPoint(*at), 8), PartyColor);
    if (&member == map.SelectedPartyMember()) Theme::Text({float(at->x) - 80, float(at->y) - 30, 160, 20}, member.name);
  }
  if (const auto own = view.Screen(MapPointOf(map.Player()->position))) Theme::Text(Around(ViewPoint(*own), 18), "▲");
}

}  // namespace orvessa
