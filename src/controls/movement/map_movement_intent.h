#pragma once

#include <optional>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

enum class MapMovementState { None, Moving, WaitingForGround, Arrived, Blocked, Cancelled };
enum class MapMovementStep { Wait, Move, Stop };
enum class RouteSource { Tap, Map };

// A walk to a goal by a route that the server finds. Decides when the request has to be sent, repeated or stopped.
// Distances are horizontal.
class MapMovementIntent {
 public:
  struct Situation {
    Vec3 position;
    double now;
    bool ready;  // the ground and the queue allow a request
    bool serverMoving;
  };

  static bool IsSupportedServerGoal(double serverX, double serverY);

  void Begin(Vec3 origin, Vec3 target, double now, RouteSource source);
  MapMovementStep Next(const Situation& at);
  // Returns false if no walk is active.
  bool Cancel();
  void Reset() { *this = {}; }

  MapMovementState State() const { return state; }
  bool Active() const { return state == MapMovementState::Moving || state == MapMovementState::WaitingForGround; }
  bool FromMap() const { return source == RouteSource::Map; }
  bool GroundWaitExpired() const { return groundWaitExpired; }
  Vec3 Goal() const { return goal; }
  int Requests() const { return requests; }
  float RemainingMetres() const { return remaining; }

 private:
  MapMovementStep WaitForGround(double now);
  MapMovementStep Resend(const Situation& at);
  MapMovementStep Send(const Situation& at);
  MapMovementStep End(MapMovementState how, bool stop = false);

  MapMovementState state = MapMovementState::None;
  RouteSource source = RouteSource::Tap;
  Vec3 goal{}, sentFrom{}, progressPoint{};
  double sentAt = 0, progressAt = 0;
  std::optional<double> waitingSince;
  bool sent = false;  // a request is in effect on the server
  bool groundWaitExpired = false;
  int resends = 0, requests = 0;
  float remaining = 0;
};

}  // namespace orvessa
