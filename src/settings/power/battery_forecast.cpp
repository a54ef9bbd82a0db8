/*
 * Estimates how long the battery lasts or takes to fill. Sample collects changes of the level and
 * smooths the measured current; TryEstimate turns them into hours and percent per hour. It prefers
 * the device's own time to full, then a trusted rate from the steps, then the current. A change of
 * mode or a long gap between samples discards the history.
 */
#include "settings/power/battery_forecast.h"

#include <algorithm>
#include <cmath>

namespace orvessa {
namespace {

// The trusted drop is just under two percent, so two steps of one percent pass despite rounding.
constexpr double GapSeconds = 12, WindowSeconds = 1200, TrustedSpanSeconds = 240, TrustedDrop = 0.0199;
constexpr double MinHours = 1.0 / 60, MaxHours = 72, SecondsPerHour = 3600, CurrentSmoothing = 0.2;
constexpr std::size_t MostSteps = 48, FewestSteps = 3;
constexpr double SmallestCapacity = 500'000, LargestCapacity = 30'000'000, MostMilliamps = 30'000;

BatteryForecast::Mode ModeOf(const BatteryFigures& figures) {
  using enum BatteryForecast::Mode;
  if (figures.level < 0) return Unknown;
  if (figures.status == BatteryStatus::Charging) return Charging;
  if (figures.status == BatteryStatus::Full) return Full;
  return figures.level >= 0.999f && figures.status != BatteryStatus::Discharging ? Full : Discharging;
}

// An empty value compares as less than 1, so it yields nothing, just like zero and negative
// readings.
std::optional<double> Positive(std::optional<std::int64_t> value) {
  return value >= 1 ? std::optional(double(*value)) : std::nullopt;
}

}  // namespace

// Leaves the mode alone, because Sample has already set the new one when it calls this.
void BatteryForecast::Reset() {
  steps.clear();
  lastLevel = -1;
  lastSample = microamps = secondsToFull = std::nullopt;
}

void BatteryForecast::Sample(double now, const BatteryFigures& figures) {
  if (const Mode next = ModeOf(figures);
      std::exchange(mode, next) != next || now - lastSample.value_or(now) > GapSeconds)
    Reset();
  lastSample = now;
  const float level = figures.level;
  if (level < 0) return;
  if (lastLevel < 0 || std::abs(level - lastLevel) > 0.0001f) {
    // A step against the mode is a gauge that has corrected itself.
    if (lastLevel >= 0 && (level > lastLevel) != (mode == Mode::Charging)) steps.clear();
    if (steps.size() == MostSteps) steps.pop_front();
    steps.push_back({now, level});
  }
  lastLevel = level;
  SampleDevice(figures);
}

// A current of 400 against 4,000,000 microampere-hours would last 10,000 hours, so it is taken as
// milliamperes and becomes 400,000, or 10 hours.
void BatteryForecast::SampleDevice(const BatteryFigures& figures) {
  microampHours = Positive(figures.microampHours);
  secondsToFull = mode == Mode::Charging ? Positive(figures.secondsToFull) : std::nullopt;
  double measured = std::abs(double(figures.microamps.value_or(0)));
  if (mode != Mode::Discharging || measured == 0) return microamps.reset();
  // Some devices report milliamperes.
  if (measured < MostMilliamps && microampHours && *microampHours / measured > MaxHours) measured *= 1000;
  microamps = microamps ? *microamps + (measured - *microamps) * CurrentSmoothing : measured;
}

// Computes the rate from the steps of the level. The oldest entry is no change of level, so the measurement starts at
// the second.
std::optional<BatteryForecast::StepRate> BatteryForecast::TryStepRate(double now) {
  if (steps.size() < FewestSteps) return std::nullopt;
  // Drops steps until the second is at most 20 minutes old, and gives up rather than go below
  // three entries.
  for (; now - steps[1].time > WindowSeconds; steps.pop_front()) {
    if (steps.size() == FewestSteps) return std::nullopt;
  }
  const Step &first = steps[1], &last = steps.back();
  const double drop = std::abs(first.level - last.level), span = last.time - first.time;
  if (drop == 0 || span <= 0) return std::nullopt;
  // Counts the time since the last step if the next one is long overdue, because a slowing drain would be overestimated
  // otherwise.
  const double duration = std::max(span, now - first.time - span / double(steps.size() - 2));
  // With four entries, a drop from 0.80 to 0.78 over 600 seconds and 1000 seconds since the first
  // step, the duration is 1000 - 600 / 2 = 700 seconds and the rate about 0.103 per hour.
  return StepRate{drop / (duration / SecondsPerHour), drop >= TrustedDrop && duration >= TrustedSpanSeconds};
}

std::optional<double> BatteryForecast::TryCurrentRate() const {
  if (!microamps || !microampHours || lastLevel <= 0.01f) return std::nullopt;
  // Scales the remaining charge up to a full battery: 2,000,000 at a level of 0.5 gives 4,000,000.
  const double capacity = *microampHours / lastLevel;
  if (capacity < SmallestCapacity || capacity > LargestCapacity) return std::nullopt;
  return *microamps / capacity;
}

std::optional<BatteryForecast::Estimate> BatteryForecast::TryEstimate(double now) {
  if (mode != Mode::Discharging && mode != Mode::Charging) return std::nullopt;
  const double remaining = mode == Mode::Charging ? 1 - lastLevel : lastLevel;
  const std::optional<StepRate> stepped = TryStepRate(now);
  std::optional<double> rate = stepped && stepped->trusted ? stepped->perHour : TryCurrentRate();
  // An untrusted step rate is the last resort, and only while discharging.
  if (!rate && stepped && mode == Mode::Discharging) rate = stepped->perHour;

  Estimate estimate{};
  if (secondsToFull)
    estimate = {*secondsToFull / SecondsPerHour, remaining * 100 * SecondsPerHour / *secondsToFull};
  else if (rate > 0)
    estimate = {remaining / *rate, *rate * 100};
  // Without any rate the hours are still 0 and fail the lower limit, so nothing is returned.
  return estimate.hours >= MinHours && estimate.hours <= MaxHours ? std::optional(estimate) : std::nullopt;
}

}  // namespace orvessa
