#pragma once

#include <algorithm>
#include <cmath>

#include "measure/base.h"
#include "runtime/cancel.h"

namespace orvessa {

// Decides when a name or an icon that could not be loaded may be requested again. Failures of the disk or the network
// are temporary: the first retry is after 5 s, and the delay doubles up to a minute. Invalid data are never retried.
class RetryDelay {
 public:
  void Fail(const std::exception_ptr& error, double now) {
    const auto* cancelled = ErrorAs<CancelledError>(error);
    const bool passes = ErrorAs<IoError>(error) || ErrorAs<TimeoutError>(error) || (cancelled && cancelled->timedOut);
    delay = std::clamp(delay * 2, FirstSeconds, LongestSeconds);
    due = passes ? now + delay : INFINITY;
  }
  // True also before the first failure.
  bool IsDue(double now) const { return now >= due; }

 private:
  static constexpr double FirstSeconds = 5, LongestSeconds = 60;
  double delay = 0, due = -INFINITY;
};

}  // namespace orvessa
