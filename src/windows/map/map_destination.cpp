/*
 * Holds the chosen destination and follows the server's route to it; `next` only moves forward
 * until Set or an accepted route returns it to 0.
 */
#include "windows/map/map_destination.h"

#include <algorithm>

#include "engine/math.h"

namespace orvessa {
namespace {

// True if the player is near the point, or beyond it and clearly on the way to the next.
bool HasPassed(glm::dvec2 player, WorldPosition point, WorldPosition following) {
  // On a leg from (0, 0) to (1000, 0), a player at (600, 100) is 608 from the point but 100 from
  // the leg, less than half, so the point is passed.
  const glm::dvec2 start(point.x, point.y), leg = glm::dvec2(following.x, following.y) - start;
  const double squared = glm::dot(leg, leg), along = squared > 1 ? glm::dot(player - start, leg) / squared : 1;
  const double toPoint = glm::distance(player, start);
  return toPoint < MapDestination::RouteReachedDistance ||
         (along > 0 && glm::distance(player, start + leg * std::min(along, 1.0)) < toPoint / 2);
}

}  // namespace

void MapDestination::Set(std::optional<WorldMapPoint> point) {
  destination = point;
  route.count = next = 0;
}

bool MapDestination::IsGoal(WorldPosition place) const {
  return destination && std::abs(place.x - destination->x) <= RouteGoalTolerance &&
         std::abs(place.y - destination->y) <= RouteGoalTolerance;
}

bool MapDestination::ApplyMoveRoute(ByteSpan packet) {
  // Reading into `incoming` keeps the current route intact if the packet is refused.
  if (!MoveRouteProtocol::TryRead(packet, incoming) || !IsGoal(incoming.goal)) return false;
  route.CopyFrom(incoming);
  next = 0;
  return true;
}

std::span<const WorldPosition> MapDestination::AdvanceRoute(WorldMapPoint player) {
  // The limit keeps `next + 1` within the route. Without a route it is -1, and the span is empty.
  const int limit = std::min(route.count - 1, next + RouteLookAhead);
  while (next < limit && HasPassed({player.x, player.y}, route.points[next], route.points[next + 1])) ++next;
  return std::span(route.points).subspan(next, route.count - next);
}

}  // namespace orvessa
