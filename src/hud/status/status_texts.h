#pragma once

#include <string>

namespace orvessa {

class BatteryForecast;

enum class Quality { Unknown, Good, Fair, Poor };

struct Signal {
  int bars = 0;  // of five
  Quality quality = Quality::Unknown;
  bool operator==(const Signal&) const = default;
};

// Negative: not measured yet.
Signal SignalOf(int roundTripMilliseconds, bool unstable);
Quality FpsQuality(int fps, int targetFrameRate);
Quality BatteryQuality(int percent);

std::string ShortDuration(double hours);
std::string BatteryHintText(BatteryForecast& forecast, double now);

struct HeatTip {
  std::string title, text, advice;
};
// What the heat has made the client lower, as it is now.
HeatTip HeatTipText();

}  // namespace orvessa
