#pragma once

#include <limits>

#include "state/party/party_store.h"
#include "windows/map/map_marker_layer.h"
#include "windows/map/world_mini_map.h"

namespace orvessa {

inline Vec2 ViewPoint(WorldMapPoint point) { return {point.x, point.y}; }

// Returns the part of a map's image that fills the view.
inline Sprite PictureInSight(const Ref<Texture>& image, const WorldMapViewport& view) {
  const double width = view.Map().width * view.Zoom(), height = view.Map().height * view.Zoom();
  return {image,
          {float(-view.Left() / width), float(1 - (view.Height() - view.Top()) / height), float(view.Width() / width),
           float(view.Height() / height)}};
}

// Calls `put` with a mark for each actor and objective on the active map, except the player. `project` converts a point
// of the server to a point of the view, or to nullopt.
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
    const bool placed = actor->positionRevision > 0;  // a screen or a throne may be announced without a position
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

// Fills a layer in one pass. The player's position is an argument, since the radar keeps it for a while.
template <class Project>
void FillMarkerLayer(MapMarkerLayer& layer, const WorldMiniMap& map, WorldPosition player, Project project) {
  layer.Begin();
  ForEachMapMark(map, project, [&](const MapMark& mark) { layer.Put(mark); });
  const std::optional<Vec2> own = project(MapPointOf(player));
  if (own && !map.Player()->dead && map.MarkerOnSurface(player)) layer.PutPlayer(*own, map.ArrowAngle());
  layer.End();
}

}  // namespace orvessa
