#pragma once

#include <deque>
#include <optional>

#include "engine/device/power.h"
#include "settings/base.h"

namespace orvessa {

// Estimates how long the battery will last, or take to charge, from the rate at which its level changes and from
// measurements of the device.
class BatteryForecast {
 public:
  enum class Mode { Unknown, Discharging, Charging, Full };
  struct Estimate {
    double hours, percentPerHour;
  };

  Mode State() const { return mode; }
  // A pause of more than twelve seconds begins the measuring anew.
  void Sample(double now, const BatteryFigures& figures);
  // Empty unless the estimate is between one minute and 72 hours.
  std::optional<Estimate> TryEstimate(double now);
  double MeasuredSeconds(double now) const { return steps.empty() ? 0 : now - steps.front().time; }
  void Reset();

 private:
  struct Step {
    double time;
    float level;
  };
  struct StepRate {
    double perHour;
    bool trusted;
  };

  void SampleDevice(const BatteryFigures& figures);
  std::optional<StepRate> TryStepRate(double now);
  std::optional<double> TryCurrentRate() const;

  Mode mode = Mode::Unknown;
  std::deque<Step> steps;  // when each level was first seen
  std::optional<double> lastSample;
  float lastLevel = -1;
  std::optional<double> microamps, microampHours, secondsToFull;
};

}  // namespace orvessa
