/*
 * Draws an actor at its logical position plus an offset. Reconcile grows the offset by what the
 * logical position jumped, so the drawn one stays put, and Project shrinks it, though not in the
 * first frame after a correction.
 */
#include "actors/motion/motion_presentation.h"

#include <algorithm>
#include <utility>

namespace orvessa {

bool MotionPresentation::Reconcile(std::int32_t revision, const MotionPoint& before, const MotionPoint& after) {
  const MotionPoint correction = before - after;
  // A permission serves one correction; a refusal clears the offset along with it.
  if (!hasPresented || std::exchange(permittedRevision, std::nullopt) != revision ||
      correction.Length() > MaximumOffsetMeters || (correction + offset).Length() > MaximumOffsetMeters) {
    Reset();
    return false;
  }
  offset = correction + offset;
  holdNewCorrection |= correction != MotionPoint();
  return true;
}

MotionPoint MotionPresentation::Project(const MotionPoint& logical, double deltaSeconds) {
  if (!(deltaSeconds >= 0) || !std::isfinite(deltaSeconds)) throw RangeError("Invalid frame time", "deltaSeconds");
  hasPresented = true;
  if (!std::exchange(holdNewCorrection, false) && offset != MotionPoint()) {
    const double length = offset.Length(), seconds = std::min(deltaSeconds, MaximumDecaySecondsPerFrame);
    // With 1 m left, a 0.02 s frame removes 0.109 m. With 3 m the half-life alone would remove
    // 0.327 m, so the speed limit holds it to 0.12 m.
    const double step = std::min(length * (1 - std::exp2(-seconds / CorrectionHalfLifeSeconds)),
                                 seconds * MaximumCorrectionMetersPerSecond);
    offset = length - step <= SettleEpsilonMeters ? MotionPoint() : offset * ((length - step) / length);
  }
  return logical + offset;
}

MotionPoint MotionPresentation::Freeze(const MotionPoint& logical) {
  const MotionPoint presented = logical + offset;
  Reset();
  return presented;
}

}  // namespace orvessa
