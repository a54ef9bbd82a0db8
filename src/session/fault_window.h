#pragma once

#include <optional>

namespace orvessa {

// Counts faults from the first one on, and begins anew with the first that comes after its time.
class FaultWindow {
 public:
  explicit FaultWindow(double seconds) : seconds(seconds) {}

  // Gives the number of this fault in its window.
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
