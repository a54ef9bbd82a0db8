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

// A negative round trip means that it was not measured yet.
Signal SignalOf(int roundTripMilliseconds, bool unstable);
Quality FpsQuality(int fps, int targetFrameRate);
Quality BatteryQuality(int percent);

std::string ShortDuration(double hours);
std::string BatteryHintText(BatteryForecast& forecast, double now);

struct HeatTip {
  std::string title, text, advice;
};
// Describes what the client has lowered because of the heat, as of now.
HeatTip HeatTipText();

}  // namespace orvessa
