#pragma once

#include <optional>
#include <string>

#include "controls/movement/map_movement_intent.h"

namespace orvessa {

struct Movement;
struct WorldEntity;

enum class AfterRoute { GoOn, Stop };

// Walking to a point that was tapped on the ground or on the map.
class RoutedMovement {
 public:
  explicit RoutedMovement(Movement& movement) : m(movement) {}

  // Handles a tap that has hit no actor, in pixels from the bottom left.
  void TapGround(Vec2 screen);
  // Returns an empty text if the request is accepted, else the reason for the player. A refused request does not change
  // a running route.
  std::string RequestMapMove(double serverX, double serverY);
  // Empty for the route of a tap.
  const std::string& GetMapMovementStatus();
  bool MapRouteActive() const;
  void CancelMapMovement(AfterRoute then = AfterRoute::Stop);

  // Once a frame.
  void HandleMapMovement();
  bool RoutedNodeHandover(const WorldEntity& actor);
  void ResetMapMovement();

 private:
  bool Offer(int taker, Vec2 screen) const;
  std::optional<Vec3> TappedGoal(const Ray& ray, std::optional<Vec3> hit, Vec3 origin);
  std::optional<std::string> RoutedMoveUnavailable() const;
  void BeginRoutedMove(Vec3 goal, RouteSource source);
  bool PlayerBusyWithOtherOrder() const;
  void RequestCoverage(Vec3 position);
  void RefreshMapMovementStatus();

  Movement& m;
  bool busyAtStart = false;
  double nextStatus = 0, nextCoverage = 0;
  MapMovementState shownState = MapMovementState::None;
  std::string status;
  int handoverRevision = 0;
  double handoverSince = 0;
};

}  // namespace orvessa
