/*
 * Follows one walk as a state machine that is polled: Begin sets the goal, and each call of Next
 * compares the latest situation with it and answers whether to send, stop or wait. The caller has
 * to carry out each answer, because Send counts the request as made at once. Waiting for ground
 * keeps the walk active; arrival, blocking and cancelling end it.
 */
#include "controls/movement/map_movement_intent.h"

#include <utility>
#include "world/obstruction/joystick_walk.h"

namespace orvessa {
namespace {

constexpr float ArrivalDistanceMetres = 1, CloseEnoughMetres = 3, TapArrivalMetres = 0.08f, TapCloseEnoughMetres = 0.3f;
constexpr double RouteStartSeconds = 4, StallSeconds = 10, GroundWaitSeconds = 30;
constexpr float MinimumProgressMetres = 0.25f, ResendProgressMetres = 5;
constexpr int MaximumResends = 3;
constexpr int MinimumServerX = -131072, MaximumServerX = 229375, MinimumServerY = -262144, MaximumServerY = 262143;

}  // namespace

bool MapMovementIntent::IsSupportedServerGoal(double x, double y) {
  return x >= MinimumServerX && x <= MaximumServerX && y >= MinimumServerY && y <= MaximumServerY;
}

void MapMovementIntent::Begin(Vec3 origin, Vec3 target, double now, RouteSource from) {
  // Checked before Reset, so a bad call leaves the present walk as it was.
  if (!IsFinite(origin) || !IsFinite(target)) throw RangeError("A route needs finite ends", "target");
  Reset();
  state = MapMovementState::Moving;
  source = from;
  goal = target;
  sentFrom = progressPoint = origin;
  sentAt = progressAt = now;
  remaining = Flat(target - origin);
}

bool MapMovementIntent::Cancel() {
  if (!Active()) return false;
  End(MapMovementState::Cancelled);
  return true;
}

MapMovementStep MapMovementIntent::Next(const Situation& at) {
  if (!Active()) return MapMovementStep::Wait;
  remaining = Flat(goal - at.position);
  if (remaining <= (FromMap() ? ArrivalDistanceMetres : TapArrivalMetres)) return End(MapMovementState::Arrived);
  if (!at.ready) return WaitForGround(at.now);
  // The end of a wait counts as progress, so time spent loading does not add to the 10 seconds of
  // a stall.
  if (std::exchange(waitingSince, std::nullopt) || Flat(progressPoint - at.position) >= MinimumProgressMetres) {
    progressPoint = at.position;
    progressAt = at.now;
  }
  state = MapMovementState::Moving;
  if (!sent) return Send(at);

  // A new request has 4 seconds to get the character moving before standing still means anything.
  const bool standing = !at.serverMoving && at.now - sentAt >= RouteStartSeconds;
  if (standing && remaining <= (FromMap() ? CloseEnoughMetres : TapCloseEnoughMetres))
    return End(MapMovementState::Arrived);
  return standing || at.now - progressAt >= StallSeconds ? Resend(at) : MapMovementStep::Wait;
}

// Stops the current request while the ground is loading; it is sent again afterwards.
MapMovementStep MapMovementIntent::WaitForGround(double now) {
  if (!waitingSince) waitingSince = now;
  groundWaitExpired = now - *waitingSince >= GroundWaitSeconds;
  // Stop is answered only if a request was in effect. End clears that flag, so Next sends anew
  // once the ground is ready.
  return End(groundWaitExpired ? MapMovementState::Blocked : MapMovementState::WaitingForGround, sent);
}

MapMovementStep MapMovementIntent::Resend(const Situation& at) {
  // Three repeats are allowed per stretch: 5 m gained since the last request start the count
  // again, otherwise the fourth attempt blocks the walk.
  if (Flat(sentFrom - at.position) >= ResendProgressMetres) resends = 0;
  if (resends >= MaximumResends) return End(MapMovementState::Blocked, at.serverMoving);
  ++resends;
  return Send(at);
}

MapMovementStep MapMovementIntent::Send(const Situation& at) {
  sent = true;
  sentAt = progressAt = at.now;
  sentFrom = progressPoint = at.position;
  ++requests;
  return MapMovementStep::Move;
}

MapMovementStep MapMovementIntent::End(MapMovementState how, bool stop) {
  state = how;
  sent = false;
  return stop ? MapMovementStep::Stop : MapMovementStep::Wait;
}

}  // namespace orvessa
