#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "world/motion_point.h"

namespace orvessa {

// Ground speed of a clip, for a body of scale 1.
struct LocomotionCalibration {
  double metresPerSecond;
  MotionPoint direction;    // level, of length 1
  std::string_view source;  // "root_stride" or "foot_stance"
};

// Prevents sliding feet by matching a clip's speed to the actor's.
struct LocomotionPlayback {
  static constexpr double MaximumPlaybackRate = 8;
  using Samples = std::span<const MotionPoint>;  // evenly spaced, from the clip's start to its end

  // Measures by the movement of the root or, for a clip that stays in place, by the speed of its planted feet. None
  // when neither gives a result.
  static std::optional<LocomotionCalibration> Measure(Samples left, Samples right, Samples root, double seconds);
  static double StepSpeed(const MotionPoint& before, const MotionPoint& after, double seconds, bool moving);
  static double Rate(double actualMetresPerSecond, double clipMetresPerSecond, double fallbackMultiplier);
};

}  // namespace orvessa
