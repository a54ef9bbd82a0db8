#pragma once

#include <algorithm>
#include <cmath>

#include "measure/base.h"
#include "runtime/cancel.h"

namespace orvessa {

// When a name or an icon that could not be had may be asked for again. Trouble with the disk or the network passes, so
// it is tried after 5 s, then after twice as long, up to a minute. Bad data stay bad.
class RetryDelay {
 public:
  void Fail(const std::exception_ptr& error, double now) {
    const auto* cancelled = ErrorAs<CancelledError>(error);
    const bool passes = ErrorAs<IoError>(error) || ErrorAs<TimeoutError>(error) || (cancelled && cancelled->timedOut);
    delay = std::clamp(delay * 2, FirstSeconds, LongestSeconds);
    due = passes ? now + delay : INFINITY;
  }
  // Also before the first failure.
  bool IsDue(double now) const { return now >= due; }

 private:
  static constexpr double FirstSeconds = 5, LongestSeconds = 60;
  double delay = 0, due = -INFINITY;
};

}  // namespace orvessa
