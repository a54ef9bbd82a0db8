#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "measure/base.h"
#include "runtime/clock.h"
#include "runtime/text_numbers.h"

namespace orvessa {

// Whole milliseconds since a value of Nanoseconds().
inline std::int64_t MillisecondsSince(std::int64_t start) { return (Nanoseconds() - start) / 1'000'000; }

// Times the steps of one procedure for a line of the log: " read=12 build=30 total=42ms".
class LapTimer {
 public:
  // Ends a step.
  void Lap(std::string_view name) {
    laps += Concat(' ', name, '=', MillisecondsSince(std::exchange(lapStarted, Nanoseconds())));
  }
  std::string Describe() const { return Concat(laps, " total=", MillisecondsSince(started), "ms"); }

 private:
  std::int64_t started = Nanoseconds(), lapStarted = started;
  std::string laps;
};

}  // namespace orvessa
