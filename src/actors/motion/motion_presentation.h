#pragma once

#include <cstdint>
#include <optional>

#include "world/motion_point.h"

namespace orvessa {

// Smooths the server's corrections of one actor: each is added to an offset between the logical and the drawn position,
// which then decays.
class MotionPresentation {
 public:
  static constexpr double MaximumOffsetMeters = 6, SettleEpsilonMeters = 0.0001;
  static constexpr double CorrectionHalfLifeSeconds = 0.12, MaximumCorrectionMetersPerSecond = 6;
  static constexpr double MaximumDecaySecondsPerFrame = 0.05;

  // Allows smoothing for the correction with this revision, which comes from a movement. All others snap.
  void PermitRevision(std::int32_t revision) { permittedRevision = revision; }
  // Called when the logical position has jumped. Returns false when the drawn position jumps too.
  bool Reconcile(std::int32_t revision, const MotionPoint& before, const MotionPoint& after);
  // Called once a frame; returns the drawn position.
  MotionPoint Project(const MotionPoint& logical, double deltaSeconds);
  // Returns the drawn position and resets the offset, for an actor that must fall where it was seen.
  MotionPoint Freeze(const MotionPoint& logical);
  void Reset() { *this = {}; }

  const MotionPoint& Offset() const { return offset; }

 private:
  MotionPoint offset;
  std::optional<std::int32_t> permittedRevision;
  bool holdNewCorrection = false, hasPresented = false;
};

}  // namespace orvessa
