#pragma once

#include <cstdint>
#include <exception>
#include <limits>

#include "measure/base.h"

namespace orvessa {

// Schedule for retrying to load an avatar's equipment: after 2, 4, 8, 16 and then every 30 seconds, and only after
// temporary failures.
class AppearanceRetry {
 public:
  void Reset() { *this = {}; }
  void Started() { next = Never; }
  void Failed(const std::exception& error, double now);
  bool Due(double now) const { return now >= next; }

 private:
  static constexpr double Never = std::numeric_limits<double>::infinity();

  double next = Never;
  int attempts = 0;
};

// Records how long it took until equipment became visible.
struct AppearancePublicationLatency {
  enum class Of { Armor, Weapon };
  // `started` is a reading of Nanoseconds().
  static void Record(Of what, std::int64_t started);
};

// Microseconds since a reading of Nanoseconds().
std::int64_t PerformanceWallUs(std::int64_t started);

}  // namespace orvessa
