/*
 * Holds a bounded list of objectives with unique ids, in the order in which they were added. Find
 * returns a pointer into the list, which a later Put or Remove may invalidate.
 */
#include "windows/map/world_map_objectives.h"

#include <algorithm>
#include <cmath>

#include "runtime/text.h"

namespace orvessa {

std::string_view WorldMapObjective::Glyph() const {
  return kind == WorldMapObjectiveKind::Quest ? "!" : kind == WorldMapObjectiveKind::Npc ? "◆" : "◇";
}

bool WorldMapObjective::VisibleOn(const WorldMapDefinition& map) const {
  // The world map shows objectives of all maps and heights. A plan also checks the height, which
  // keeps the floors of a dungeon apart.
  return map.IsWorld() || ((mapId.empty() || mapId == map.id) && map.ShowsHeight(z));
}

const WorldMapObjective* WorldMapObjectives::Find(std::string_view id) const {
  const auto found = std::ranges::find(values, id, &WorldMapObjective::id);
  return found == values.end() ? nullptr : &*found;
}

bool WorldMapObjectives::Put(WorldMapObjective objective) {
  if (objective.id.empty() || Length16(objective.id) > LongestId || Length16(objective.title) > LongestTitle ||
      !objective.point.IsFinite() || !std::isfinite(objective.z))
    return false;
  // Looks for the id before checking the capacity, so a full list still accepts updates. A
  // replaced objective keeps its place.
  if (const auto old = std::ranges::find(values, objective.id, &WorldMapObjective::id); old != values.end()) {
    *old = std::move(objective);
    return true;
  }
  if (values.size() >= Capacity) return false;
  values.push_back(std::move(objective));
  return true;
}

bool WorldMapObjectives::Remove(std::string_view id) {
  const auto found = std::ranges::find(values, id, &WorldMapObjective::id);
  if (found == values.end()) return false;
  values.erase(found);
  return true;
}

}  // namespace orvessa
