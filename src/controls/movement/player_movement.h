#pragma once

#include <string>

#include "controls/movement/movement_commands.h"
#include "state/world/world_position.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

struct Movement;
struct ShownActor;

// Sends what the movement queue holds, and keeps the own character off ground that is not loaded: it stops him there,
// says so, asks for that ground, and lets him go on when it has come.
class PlayerMovement final : public MainTasks {
 public:
  static constexpr float GroundLookAheadDistance = 7.5f;

  explicit PlayerMovement(Movement& movement);
  ~PlayerMovement() { StopTasks(); }

  // ---- Sending
  void FlushMovement();
  void StopNow();
  // Aboard, both become a move on the deck.
  Task<bool> DispatchPlayerMove(WorldPosition target, WorldPosition origin);
  Task<bool> StopPlayerMove();
  // TimeoutError when the stop has not left after 5 s; CancelledError when the session leaves the world.
  Task<> WaitGroundStop(CancelToken token);

  // ---- The gate
  // For a new entry, and after a disconnect.
  void ResetGroundMovement();
  // After a pause and a teleport the ground is confirmed anew.
  void GroundBoundary();
  void BlockPlayerGround(const std::string& reason, std::optional<Vec3> requiredFloor);
  bool GroundedPlayerStep(Vec3 current, Vec3 next);
  // Once a frame. True when he may move.
  bool ResumeGroundMovement();
  // The last step of preparing the world. InvalidOperationError when he cannot stand there yet.
  void AcceptPreparedGround();
  // Asks for the ground on the way there, as far as one request may reach.
  void RequestCoverage(Vec3 from, Vec3 towards);
  Task<> RetryGroundCoverage();
  void RefreshGroundNotice();

 private:
  // Of one block.
  struct Wait {
    std::string failure;       // for the notice
    bool expired = false;      // he may go on without the floor that he waited for
    bool anchorRetry = false;  // after a retry he must also stand still on the server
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
