#pragma once

#include <span>

#include "state/world/movement.h"
#include "windows/map/world_map_definition.h"

namespace orvessa {

// The destination that the player has chosen on the map, and the route to it if the server has sent one.
class MapDestination {
 public:
  static constexpr double RouteGoalTolerance = 160, RouteReachedDistance = 200;
  static constexpr int RouteLookAhead = 12;

  void Set(std::optional<WorldMapPoint> point);
  const std::optional<WorldMapPoint>& Point() const { return destination; }
  bool IsGoal(WorldPosition place) const;

  // Returns true if the packet contained the route to this destination. Throws DataError for a damaged one.
  bool ApplyMoveRoute(ByteSpan packet);
  // Drops the points that the player has passed, except the last one, and returns the others. Empty if no route is
  // known.
  std::span<const WorldPosition> AdvanceRoute(WorldMapPoint player);

 private:
  std::optional<WorldMapPoint> destination;
  MoveRoute route, incoming;
  int next = 0;
};

}  // namespace orvessa
