#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>

namespace orvessa {

// Between attempts to get what the game can be played without: from 10 seconds, after further failures up to two
// minutes.
class GrowingPause {
 public:
  bool IsOver(double now) const { return now >= end; }
  double End() const { return end; }
  int Failures() const { return int(failures); }

  // Gives its seconds.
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
