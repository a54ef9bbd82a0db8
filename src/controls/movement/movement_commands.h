#pragma once

#include <functional>
#include <optional>

#include "engine/math.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// The one road by which moves and stops reach the server: one request at a time. A later move replaces the one that
// waits; a stop drops it, and refuses new ones until it has left.
class SerializedMovementCommands final : public MainTasks {
 public:
  struct Road {
    std::function<bool()> current;  // whether the session is still in the world
    std::function<Vec3()> currentOrigin;
    // Where a push of the stick leads. Nothing: nowhere, so it becomes a stop.
    std::function<std::optional<Vec3>(Vec3 origin, Vec3 direction)> directionalTarget;
    std::function<bool(Vec3 target)> canMove;  // false drops the move
    std::function<Task<>(Vec3 target, Vec3 origin)> sendMove;
    std::function<Task<>()> sendStop;
  };

  ~SerializedMovementCommands() { StopTasks(); }

  // For another session. A send that is under way ends by itself, and nothing of its drain follows it.
  void Reset();
  void Move(Vec3 target);
  // ArgumentError unless it has a finite horizontal part.
  void MoveDirection(Vec3 direction);
  void CancelMove() { pending.reset(); }
  void Stop();

  bool StopOutstanding() const { return stopQueued || stopSendingIn == epoch; }
  // The last stop has left, or none was asked for.
  bool StopSettled() const { return !StopOutstanding() && !stopFailed; }
  bool Sending() const { return sending; }
  bool HasWork() const { return stopQueued || pending; }

  // Sends until nothing is left; does nothing while another drain runs. It fails with the first send that does.
  Task<> Drain(const Road* road);

 private:
  struct Command {
    Vec3 target;
    bool relative;  // then it is a direction
  };

  Task<> SendStop(const Road* road);

  std::optional<Command> pending;
  std::int64_t epoch = 0;
  std::optional<std::int64_t> stopSendingIn;
  bool sending = false, stopQueued = false, stopFailed = false;
};

}  // namespace orvessa
