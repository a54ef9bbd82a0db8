/*
 * Gathers counts and maxima about the own character's movement into one window, which ToString
 * prints as a line. Values that are not finite are refused and counted as invalid, since an
 * infinite maximum would hide everything after it. Taking the window empties it but keeps the
 * previous step, so movement across two windows is still compared. MotionReportGate spaces the
 * reports.
 */
#include "actors/motion/player_motion_diagnostics.h"

#include <cmath>

#include "runtime/format.h"
#include "state/world/world_opcodes.h"

namespace orvessa {
namespace {

constexpr double LongFrameSeconds = 0.05, LeastSnap = 0.001, StepSlack = 0.02, GroundJolt = 0.05;

bool IsAmount(double value) { return std::isfinite(value) && value >= 0; }
void Raise(double& most, double value) { most = std::max(most, value); }

}  // namespace

std::string PlayerMotionWindow::ToString() const {
  return Format(Culture::Invariant(),
                "OVMotion frames={0} maxFrameMs={1:F1} over50ms={2} gc0=0 posUpdates={3} route={4} pawn={5} stop={6} "
                "validate={7} teleport={8} userPos={9} lastOp=0x{10:X2} maxAgeMs={11:F1} revisions={12} "
                "snapMoving={13} snapStopped={14} errorXZ={15:F3} errorY={16:F3} maxLogicalStep={17:F3} overStep={18} "
                "groundOffset={19:F3} groundOffsetChange={20:F3} groundChanges={21} invalid={22} "
                "displayOffset={23:F3} maxDisplayStep={24:F3} maxDisplayYStep={25:F3}",
                frames, maxFrameSeconds * 1000, framesOver50ms, serverUpdates, routeAcks, pawnRoutes, stopMoves,
                validates, teleports, userPositions, lastPositionOpcode, maxPacketAgeSeconds * 1000, positionRevisions,
                movingSnaps, stoppedSnaps, maxHorizontalError, maxVerticalError, maxLogicalStep,
                stepsOverMovementBudget, maxGroundOffset, maxGroundOffsetChange, groundOffsetChanges, invalid,
                maxPresentationOffset, maxDisplayedStep, maxDisplayedVerticalStep);
}

void PlayerMotionDiagnostics::Frame(double deltaSeconds) {
  if (!IsAmount(deltaSeconds)) return void(++window.invalid);
  ++window.frames;
  // A frame of exactly 0.05 s does not count as long.
  window.framesOver50ms += deltaSeconds > LongFrameSeconds;
  Raise(window.maxFrameSeconds, deltaSeconds);
}

void PlayerMotionDiagnostics::ServerUpdate(int opcode, double ageSeconds) {
  ++window.serverUpdates;
  window.lastPositionOpcode = opcode;
  window.teleports += opcode == WorldOpcode::Teleport;
  window.routeAcks += opcode == WorldOpcode::MoveToLocation;
  window.userPositions += opcode == WorldOpcode::UserInfo;
  window.stopMoves += opcode == WorldOpcode::StopMove;
  window.pawnRoutes += opcode == WorldOpcode::MoveToTarget;
  window.validates += opcode == WorldOpcode::ValidateLocation;
  // The update and its opcode are already counted here, so a bad age loses only the age.
  if (!IsAmount(ageSeconds)) return void(++window.invalid);
  Raise(window.maxPacketAgeSeconds, ageSeconds);
}

void PlayerMotionDiagnostics::Reconcile(bool moving, bool snapped, Vec3 error) {
  if (!IsFinite(error)) return void(++window.invalid);
  ++window.positionRevisions;
  Raise(window.maxHorizontalError, std::hypot(error.x, error.z));
  Raise(window.maxVerticalError, std::abs(error.y));
  // A snap of 1 mm or less is not counted, though its error has gone into the maxima.
  if (snapped && glm::length(error) > LeastSnap) ++(moving ? window.movingSnaps : window.stoppedSnaps);
}

void PlayerMotionDiagnostics::PlayerStep(const Step& step) {
  // One NaN or infinity in any of the four positions makes the sum not finite, so one test covers
  // them. A refused step leaves previous as it was, and the next good step is compared with the
  // one before the gap.
  if (!IsFinite(step.from + step.logical + step.presented + step.grounded) || !IsAmount(step.allowed))
    return void(++window.invalid);
  const auto groundOffset = [](const Step& of) { return of.grounded.y - of.presented.y; };
  const double length = glm::distance(step.from, step.logical);
  Raise(window.maxLogicalStep, length);
  // With 0.10 m allowed, a step of 0.13 m counts and one of 0.11 m does not.
  window.stepsOverMovementBudget += length > step.allowed + StepSlack;
  Raise(window.maxGroundOffset, std::abs(groundOffset(step)));
  Raise(window.maxPresentationOffset, glm::distance(step.presented, step.logical));
  const std::optional<Step> before = std::exchange(previous, step);
  if (!before) return;
  // A constant 0.30 m between the two heights is no change; going from 0.30 to 0.36 m gives 0.06
  // and counts as a jolt.
  const double change = std::abs(groundOffset(step) - groundOffset(*before));
  Raise(window.maxGroundOffsetChange, change);
  window.groundOffsetChanges += change > GroundJolt;
  Raise(window.maxDisplayedStep, glm::distance(step.grounded, before->grounded));
  Raise(window.maxDisplayedVerticalStep, std::abs(step.grounded.y - before->grounded.y));
}

bool MotionReportGate::Due(double seconds) {
  // For times so large that adding 1 is lost in rounding, next could not move past the current
  // time and every call would be due.
  if (!IsAmount(seconds) || seconds < next || seconds + 1 == seconds) return false;
  next = seconds + 1;
  return true;
}

}  // namespace orvessa
