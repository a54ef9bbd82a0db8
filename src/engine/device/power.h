#pragma once

#include <cstdint>
#include <optional>

namespace engine {

enum class BatteryStatus { Unknown, Charging, Discharging, NotCharging, Full };

struct BatteryFigures {
  float level = -1;  // from 0 to 1; -1: unknown
  BatteryStatus status = BatteryStatus::Unknown;
  std::optional<float> celsius;
  std::optional<std::int64_t> microamps;  // negative while it discharges
  std::optional<std::int64_t> microampHours, secondsToFull;
};

class Power {
 public:
  virtual ~Power() = default;

  /// The readings may be as old as the previous call, and are unknown at the first.
  virtual BatteryFigures Battery() = 0;
  virtual bool IsSaving() = 0;
  /// From 0 (cool) over 3 (severely throttled) to 6 (about to switch off).
  virtual std::optional<int> ThermalStatus() = 0;
  /// Thermal load expected in that many seconds; severe throttling begins at 1. The system is asked every 2 s at most.
  virtual std::optional<float> ThermalHeadroom(int seconds) = 0;
};

}  // namespace engine
