#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>

namespace orvessa {

// Pause between attempts to download optional content: 10 seconds at first, and up to two minutes after further
// failures.
class GrowingPause {
 public:
  bool IsOver(double now) const { return now >= end; }
  double End() const { return end; }
  int Failures() const { return int(failures); }

  // Begins a pause and returns its length in seconds.
  double Begin(double now) {
    static constexpr double Seconds[] = {10, 20, 40, 60, 120};
    const double pause = Seconds[std::min(failures++, std::size(Seconds) - 1)];
    end = now + pause;
    return pause;
  }

 private:
  std::size_t failures = 0;
  double end = 0;
};

}  // namespace orvessa
