#pragma once

#include <cstdint>
#include <memory>

#include "runtime/action.h"
#include "runtime/subscription.h"

namespace runtime {

// 100 ns since 0001-01-01 UTC. For dates and file times; it may jump, so never wait by it.
using UtcTicks = std::int64_t;
inline constexpr UtcTicks TicksPerSecond = 10'000'000;

UtcTicks FromUnix(std::int64_t seconds);
std::int64_t ToUnix(UtcTicks time);
UtcTicks ToLocal(UtcTicks time);

// The source of the system clock's Now: for measuring, and for stamps from other threads. Always above 0.
std::int64_t Nanoseconds();

// A class with time-outs takes one of these. Times of different clocks are never mixed.
class Clock {
 public:
  virtual ~Clock() = default;
  static Clock& System();

  // Seconds since the program started. Never goes back, and goes on while the device sleeps.
  virtual double Now() const = 0;
  virtual UtcTicks Utc() const = 0;
  // Runs a short action at `when` on the clock's own thread, unless the subscription ends before. Ending it does not
  // wait for an action that has begun. Delay and CancelAfter are built on this.
  [[nodiscard]] virtual Subscription At(double when, Action action) = 0;
};

namespace detail {
class TimerQueue;
}

// Stands still until a test moves it. Any thread.
class ManualClock : public Clock {
 public:
  ManualClock();
  ~ManualClock() override;

  double Now() const override;
  UtcTicks Utc() const override;
  [[nodiscard]] Subscription At(double when, Action action) override;

  // Ends the delays and cancel timers that fall due, in their order.
  void Advance(double seconds);
  void SetUtc(UtcTicks time);
  // The number of waiting timers: a test advances once the code under test has begun to wait.
  int Timers() const;

 private:
  struct Hands;
  std::unique_ptr<Hands> hands;
  std::shared_ptr<detail::TimerQueue> timers;
};

}  // namespace runtime
