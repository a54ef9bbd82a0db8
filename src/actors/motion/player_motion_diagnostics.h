#pragma once

#include <optional>
#include <string>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// Statistics about the own character's movement over a period.
struct PlayerMotionWindow {
  // One line for the log.
  std::string ToString() const;

  int frames = 0, framesOver50ms = 0;
  int serverUpdates = 0, routeAcks = 0, pawnRoutes = 0, stopMoves = 0, validates = 0, teleports = 0, userPositions = 0;
  int lastPositionOpcode = 0;
  int positionRevisions = 0, movingSnaps = 0, stoppedSnaps = 0;
  int stepsOverMovementBudget = 0, groundOffsetChanges = 0;
  int invalid = 0;  // samples that were refused
  double maxFrameSeconds = 0, maxPacketAgeSeconds = 0, maxHorizontalError = 0, maxVerticalError = 0;
  double maxLogicalStep = 0, maxGroundOffset = 0, maxGroundOffsetChange = 0;
  double maxPresentationOffset = 0, maxDisplayedStep = 0, maxDisplayedVerticalStep = 0;
};

// Collects a PlayerMotionWindow. Distances are metres.
class PlayerMotionDiagnostics {
 public:
  struct Step {
    Vec3 from, logical;  // positions before and after the step
    double allowed;      // longest step that its speed allows
    Vec3 presented, grounded;
  };

  void Frame(double deltaSeconds);
  void ServerUpdate(int opcode, double ageSeconds);
  // `error` leads from the server's position to the one that the client had.
  void Reconcile(bool moving, bool snapped, Vec3 error);
  void PlayerStep(const Step& step);
  // Called after a jump, which must not be measured.
  void ResetPlayer() { previous.reset(); }
  PlayerMotionWindow Take() { return std::exchange(window, {}); }

 private:
  PlayerMotionWindow window;
  std::optional<Step> previous;
};

// Allows one report per second.
class MotionReportGate {
 public:
  bool Due(double seconds);

 private:
  double next = 0;
};

}  // namespace orvessa
