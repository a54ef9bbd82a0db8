/*
 * Holds at most one waiting move and one request to stop, and sends them one after another from
 * the loop in Drain. Callers only change what is waiting; a loop that is running picks up the
 * change in its next round, with the stop first.
 */
#include "controls/movement/movement_commands.h"

#include "runtime/flow.h"

namespace orvessa {

void SerializedMovementCommands::Reset() {
  stopQueued = stopFailed = false;
  pending.reset();
  // Ends the loop of a running drain, and a stop still on its way no longer counts as outstanding.
  // `sending` stays set until that drain has ended.
  ++epoch;
}

void SerializedMovementCommands::Move(Vec3 target) {
  if (!StopOutstanding()) pending = {target, false};
}

void SerializedMovementCommands::MoveDirection(Vec3 direction) {
  if (StopOutstanding()) return;
  const float length = std::hypot(direction.x, direction.z);
  if (!std::isfinite(length) || length <= 0) throw ArgumentError("A finite horizontal joystick direction is required");
  pending = {Vec3(direction.x, 0, direction.z) / length, true};
}

void SerializedMovementCommands::Stop() {
  pending.reset();
  if (stopSendingIn == epoch) return;
  stopFailed = false;
  stopQueued = true;
}

Task<> SerializedMovementCommands::SendStop(const Road* road) {
  stopQueued = false;
  stopSendingIn = epoch;
  const AtExit ended([this] { stopSendingIn.reset(); });
  try {
    co_await road->sendStop();
  } catch (...) {
    if (stopSendingIn == epoch) stopFailed = true;
    throw;
  }
}

Task<> SerializedMovementCommands::Drain(const Road* road) {
  if (std::exchange(sending, true)) co_return;
  const AtExit ended([this] { sending = false; });
  const auto current = [&, began = epoch] { return epoch == began && road->current(); };
  while (current() && HasWork()) {
    if (stopQueued) {
      co_await SendStop(road);
      continue;
    }
    // Taken out before the request is sent, so that a move arriving meanwhile can wait in its
    // place.
    const Command command = *std::exchange(pending, std::nullopt);
    const Vec3 origin = road->currentOrigin();
    const std::optional<Vec3> target =
        command.relative ? road->directionalTarget(origin, command.target) : command.target;
    if (!target)
      Stop();
    else if (road->canMove(*target) && current() && !StopOutstanding())  // the check may have asked for a stop
      co_await road->sendMove(*target, origin);
  }
}

}  // namespace orvessa
