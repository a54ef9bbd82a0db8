#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "world/motion_point.h"

namespace orvessa {

// How much ground a clip covers, for a body of scale 1.
struct LocomotionCalibration {
  double metresPerSecond;
  MotionPoint direction;    // level, of length 1
  std::string_view source;  // "root_stride" or "foot_stance"
};

// Keeps feet from sliding: a walk is played as much faster as its actor is faster than it.
struct LocomotionPlayback {
  static constexpr double MaximumPlaybackRate = 8;
  using Samples = std::span<const MotionPoint>;  // evenly spaced, from the clip's start to its end

  // By the way that the root goes, or for a clip that stays in place by how fast its planted feet move. None when
  // neither tells.
  static std::optional<LocomotionCalibration> Measure(Samples left, Samples right, Samples root, double seconds);
  static double StepSpeed(const MotionPoint& before, const MotionPoint& after, double seconds, bool moving);
  static double Rate(double actualMetresPerSecond, double clipMetresPerSecond, double fallbackMultiplier);
};

}  // namespace orvessa
