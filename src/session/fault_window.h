#pragma once

#include <optional>

namespace orvessa {

// Counts faults within a period that begins with the first of them. The first fault after that period begins a new one.
class FaultWindow {
 public:
  explicit FaultWindow(double seconds) : seconds(seconds) {}

  // Returns the number of this fault within its period.
  int Add(double now) {
    if (!start || now - *start > seconds) {
      start = now;
      count = 0;
    }
    return ++count;
  }

 private:
  double seconds;
  std::optional<double> start;
  int count = 0;
};

}  // namespace orvessa
