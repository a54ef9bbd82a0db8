#pragma once

#include <functional>
#include <optional>

#include "engine/math.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// Sends all moves and stops to the server, one request at a time. A later move replaces the one that is waiting. A stop
// drops the waiting move, and refuses new ones until the stop has been sent.
class SerializedMovementCommands final : public MainTasks {
 public:
  struct Road {
    std::function<bool()> current;  // whether the session is still in the world
    std::function<Vec3()> currentOrigin;
    // Returns the target for a direction of the stick. If there is none, a stop is sent.
    std::function<std::optional<Vec3>(Vec3 origin, Vec3 direction)> directionalTarget;
    std::function<bool(Vec3 target)> canMove;  // false drops the move
    std::function<Task<>(Vec3 target, Vec3 origin)> sendMove;
    std::function<Task<>()> sendStop;
  };

  ~SerializedMovementCommands() { StopTasks(); }

  // Call for another session. A request that is being sent ends by itself, and no other one of its drain follows.
  void Reset();
  void Move(Vec3 target);
  // Throws ArgumentError unless the direction has a finite horizontal part.
  void MoveDirection(Vec3 direction);
  void CancelMove() { pending.reset(); }
  void Stop();

  bool StopOutstanding() const { return stopQueued || stopSendingIn == epoch; }
  // True if the last stop has been sent, or none was requested.
  bool StopSettled() const { return !StopOutstanding() && !stopFailed; }
  bool Sending() const { return sending; }
  bool HasWork() const { return stopQueued || pending; }

  // Sends until nothing is left. Does nothing while another drain is running. Fails with the first request that fails.
  Task<> Drain(const Road* road);

 private:
  struct Command {
    Vec3 target;
    bool relative;  // `target` is a direction
  };

  Task<> SendStop(const Road* road);

  std::optional<Command> pending;
  std::int64_t epoch = 0;
  std::optional<std::int64_t> stopSendingIn;
  bool sending = false, stopQueued = false, stopFailed = false;
};

}  // namespace orvessa
