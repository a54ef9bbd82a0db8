#pragma once

#include <span>

#include "state/world/movement.h"
#include "windows/map/world_map_definition.h"

namespace orvessa {

// Where a tap on the map has sent the player, and the way there if the server has told it.
class MapDestination {
 public:
  static constexpr double RouteGoalTolerance = 160, RouteReachedDistance = 200;
  static constexpr int RouteLookAhead = 12;

  void Set(std::optional<WorldMapPoint> point);
  const std::optional<WorldMapPoint>& Point() const { return destination; }
  bool IsGoal(WorldPosition place) const;

  // Whether the packet has brought the way to this destination. DataError for a damaged one.
  bool ApplyMoveRoute(ByteSpan packet);
  // Drops the points that the player has passed, but never the last, and gives the rest. Empty: no way is known.
  std::span<const WorldPosition> AdvanceRoute(WorldMapPoint player);

 private:
  std::optional<WorldMapPoint> destination;
  MoveRoute route, incoming;
  int next = 0;
};

}  // namespace orvessa
