#pragma once

#include <cstdint>
#include <optional>

#include "world/motion_point.h"

namespace orvessa {

// Hides the server's corrections of one actor: an offset between where it is and where it is drawn takes each of them
// up, and then dies away.
class MotionPresentation {
 public:
  static constexpr double MaximumOffsetMeters = 6, SettleEpsilonMeters = 0.0001;
  static constexpr double CorrectionHalfLifeSeconds = 0.12, MaximumCorrectionMetersPerSecond = 6;
  static constexpr double MaximumDecaySecondsPerFrame = 0.05;

  // The correction with this revision comes from a movement, and may be smoothed. All others snap.
  void PermitRevision(std::int32_t revision) { permittedRevision = revision; }
  // The logical position has jumped. False: so does the drawn one.
  bool Reconcile(std::int32_t revision, const MotionPoint& before, const MotionPoint& after);
  // Once a frame: where it is drawn.
  MotionPoint Project(const MotionPoint& logical, double deltaSeconds);
  // Where it is drawn now, and a reset: for one who falls where he was seen.
  MotionPoint Freeze(const MotionPoint& logical);
  void Reset() { *this = {}; }

  const MotionPoint& Offset() const { return offset; }

 private:
  MotionPoint offset;
  std::optional<std::int32_t> permittedRevision;
  bool holdNewCorrection = false, hasPresented = false;
};

}  // namespace orvessa
