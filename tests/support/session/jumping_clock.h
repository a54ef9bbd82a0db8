#pragma once

#include <atomic>

#include "runtime/clock.h"

namespace support {

// A manual clock that jumps to the end of a step before the first timer fires: whatever wakes up sees the same time,
// however the threads are scheduled. A ManualClock walks from timer to timer instead, so a loop on a worker may or may
// not see the times in between.
class JumpingClock final : public runtime::Clock {
 public:
  double Now() const override { return now; }
  runtime::UtcTicks Utc() const override { return timers.Utc(); }
  runtime::Subscription At(double when, runtime::Action action) override {
    runtime::Subscription timer = timers.At(when, std::move(action));
    newestDue = when;
    return timer;
  }

  // Call it from one thread only.
  void Advance(double seconds) {
    now = now + seconds;
    timers.Advance(seconds);
  }
  int Timers() const { return timers.Timers(); }
  // Seconds until the timer that was set last falls due.
  double NewestWait() const { return newestDue - now; }

 private:
  runtime::ManualClock timers;
  std::atomic<double> now = timers.Now();
  std::atomic<double> newestDue = 0;
};

}  // namespace support
