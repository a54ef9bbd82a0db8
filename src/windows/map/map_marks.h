#pragma once

#include <limits>

#include "state/party/party_state.h"
#include "windows/map/map_marker_layer.h"
#include "windows/map/world_mini_map.h"

namespace orvessa {

inline Vec2 ViewPoint(WorldMapPoint point) { return {point.x, point.y}; }

// The piece of a map's image that fills a view.
inline Sprite PictureInSight(const Ref<Texture>& image, const WorldMapViewport& view) {
  const double width = view.Map().width * view.Zoom(), height = view.Map().height * view.Zoom();
  return {image,
          {float(-view.Left() / width), float(1 - (view.Height() - view.Top()) / height), float(view.Width() / width),
           float(view.Height() / height)}};
}

// Gives `put` a mark for everybody and everything on the active map, except the player. `project` takes a point of the
// server to an optional one of the view.
template <class Project, class Put>
void ForEachMapMark(const WorldMiniMap& map, Project project, Put put) {
  const auto mark = [&](WorldMapPoint where, MapMark what) {
    const std::optional<Vec2> point = project(where);
    if (!point) return;
    what.point = *point;
    put(what);
  };
  const auto markPerson = [&](WorldPosition place, const MapMark& what) {
    if (map.MarkerOnSurface(place)) mark(MapPointOf(place), what);
  };
  const PartyRoster& party = *map.Stores().party.Members();
  for (const auto& [id, actor] : map.Stores().world.Entities()) {
    const bool placed = actor->positionRevision > 0;  // a screen or a throne may be announced without a place
    if (!placed || actor->dead || actor.get() == map.Player() || party.Contains(id)) continue;
    markPerson(map.MapPosition(*actor), {id, {}, actor->isNpc ? MapMarkerKind::Npc : MapMarkerKind::Actor});
  }
  for (const auto& [id, member] : party) {
    if (const std::optional<WorldPosition> place = map.PartyMemberPosition(member))
      markPerson(*place, {id, {}, MapMarkerKind::Party, member.name});
  }
  std::int64_t id = std::numeric_limits<std::int64_t>::min();  // no actor has such an id
  for (const WorldMapObjective& objective : map.objectives.Values()) {
    if (objective.VisibleOn(map.ActiveMap()))
      mark(objective.point, {id, {}, MapMarkerKind::Objective, objective.title, objective.Glyph()});
    ++id;
  }
}

// One pass of a layer. The player's place is given, since the radar keeps it for a while.
template <class Project>
void FillMarkerLayer(MapMarkerLayer& layer, const WorldMiniMap& map, WorldPosition player, Project project) {
  layer.Begin();
  ForEachMapMark(map, project, [&](const MapMark& mark) { layer.Put(mark); });
  const std::optional<Vec2> own = project(MapPointOf(player));
  if (own && !map.Player()->dead && map.MarkerOnSurface(player)) layer.PutPlayer(*own, map.ArrowAngle());
  layer.End();
}

}  // namespace orvessa
