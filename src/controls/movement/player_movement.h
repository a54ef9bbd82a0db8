#pragma once

#include <string>

#include "controls/movement/movement_commands.h"
#include "state/world/world_position.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

struct Movement;
struct ShownActor;

// Sends what the movement queue holds, and keeps the player's character off ground that is not loaded: stops it there,
// shows a notice, requests the ground, and lets the character go on once it is loaded.
class PlayerMovement final : public MainTasks {
 public:
  static constexpr float GroundLookAheadDistance = 7.5f;

  explicit PlayerMovement(Movement& movement);
  ~PlayerMovement() { StopTasks(); }

  // ---- Sending
  void FlushMovement();
  void StopNow();
  // On board, both send a move on the deck.
  Task<bool> DispatchPlayerMove(WorldPosition target, WorldPosition origin);
  Task<bool> StopPlayerMove();
  // Throws TimeoutError if the stop has not been sent after 5 s, and CancelledError if the session leaves the world.
  Task<> WaitGroundStop(CancelToken token);

  // ---- The gate
  // Call for a new entry, and after a disconnect.
  void ResetGroundMovement();
  // Call after a pause and after a teleport, since the ground has to be confirmed again.
  void GroundBoundary();
  void BlockPlayerGround(const std::string& reason, std::optional<Vec3> requiredFloor);
  bool GroundedPlayerStep(Vec3 current, Vec3 next);
  // Call once a frame. Returns true if the character may move.
  bool ResumeGroundMovement();
  // The last step of preparing the world. Throws InvalidOperationError if the character cannot stand there yet.
  void AcceptPreparedGround();
  // Requests the ground on the way to `towards`, as far as one request may reach.
  void RequestCoverage(Vec3 from, Vec3 towards);
  Task<> RetryGroundCoverage();
  void RefreshGroundNotice();

 private:
  // State of the wait while the gate is closed.
  struct Wait {
    std::string failure;       // for the notice
    bool expired = false;      // may go on without the required floor
    bool anchorRetry = false;  // after a retry, the character must also stand still on the server
  };

  Task<> Flush();
  WorldPosition SurfaceTarget(WorldPosition target, WorldPosition origin) const;
  bool GroundedMoveCommand(Vec3 target);
  bool RejectUnavailableGroundMove(Vec3 current, Vec3 target);
  bool StepOrBlock(Vec3 current, Vec3 next, const char* reason);
  Vec3 FloorToWaitFor(Vec3 latest, bool groundReady);
  void RecoverStalledGround();
  ShownActor* PlaceFigure(Vec3 latest);
  void SynchronizeGroundAnchor(Vec3 latest);
  void BuildNotice();

  Movement& m;
  const SerializedMovementCommands::Road road;
  Wait wait;
  bool groundRetrying = false;
  int groundRecoveryCount = 0;
  double groundRecoveryIdleSince = 0;

  Ref<Element> groundNotice, groundRetry;
  Ref<Label> groundNoticeText;
};

}  // namespace orvessa
