/*
 * Rates heat readings from 0 to 3 and smooths the result over time. Severity takes the worst of
 * the readings, and Observe raises the level to it at once but lowers it only after a lasting
 * cooler spell.
 */
#include "settings/power/thermal_policy.h"

#include <algorithm>
#include <array>

namespace orvessa {
namespace {

using Steps = std::array<double, ThermalPolicy::MaximumLevel>;
constexpr Steps HeadroomSteps{0.8, 0.9, 1.0}, BatterySteps{40.5, 42.5, 45.0};
// Converts the slack from headroom to degrees: 0.1 becomes 1.5 °C.
constexpr double DegreesPerHeadroom = 15;

// Counts the steps reached, so headroom 0.92 gives 2. An empty value compares less than each step
// and gives 0.
int Step(std::optional<double> value, const Steps& steps, double slack) {
  return int(std::ranges::count_if(steps, [&](double step) { return value >= step - slack; }));
}

}  // namespace

int ThermalPolicy::Severity(const ThermalReadings& readings, double slack) {
  return std::max({Step(readings.headroom, HeadroomSteps, slack),
                   Step(readings.batteryCelsius, BatterySteps, slack * DegreesPerHeadroom),
                   std::min(readings.status.value_or(0), MaximumLevel)});
}

bool ThermalPolicy::Observe(double now, const ThermalReadings& readings) {
  const int before = level;
  level = std::max(level, Severity(readings, 0));
  // Slack lowers the steps: at level 2, headroom 0.85 still rates 2 and holds the level, while
  // 0.75 rates 1 and starts the timer. At level 0 this branch is always taken, so the level can't
  // become negative.
  if (Severity(readings, ReleaseSlack) >= level) {
    coolSince.reset();
  } else if (!coolSince) {
    coolSince = now;
  } else if (now - *coolSince >= CoolSeconds) {
    // Each further step down needs its own 90 s: cooling from level 3 since second 100 gives 2 at
    // 190, 1 at 280 and 0 at 370.
    coolSince = now;
    --level;
  }
  return level != before;
}

}  // namespace orvessa
