#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "windows/map/world_map_definition.h"

namespace orvessa {

enum class WorldMapObjectiveKind { Quest, Npc, Object, Waypoint };

// A place or thing that the player has to find.
struct WorldMapObjective {
  std::string_view Glyph() const;
  bool VisibleOn(const WorldMapDefinition& map) const;

  std::string id, title;
  WorldMapPoint point;
  double z = 0;
  WorldMapObjectiveKind kind = WorldMapObjectiveKind::Quest;
  std::string mapId{};  // empty: visible on any map
};

class WorldMapObjectives {
 public:
  static constexpr int Capacity = 64, LongestId = 128, LongestTitle = 256;

  const std::vector<WorldMapObjective>& Values() const { return values; }
  // Null if there is no such objective.
  const WorldMapObjective* Find(std::string_view id) const;
  // Adds or replaces an objective. Returns false, without a change, if it is invalid or there is no room.
  bool Put(WorldMapObjective objective);
  bool Remove(std::string_view id);
  void Clear() { values.clear(); }

 private:
  std::vector<WorldMapObjective> values;
};

}  // namespace orvessa
