#pragma once

#include <atomic>
#include <functional>
#include <optional>

#include "measure/base.h"
#include "runtime/clock.h"
#include "runtime/thread.h"

namespace orvessa {

// Notices from a thread of its own when the main thread makes no more frames, and says so once for each stall.
class MainThreadWatchdog {
 public:
  static constexpr double StallSeconds = 10, LongestNap = 3;

  // Without `dumpStacks`, which runs on the watchdog's thread, a stall is only logged.
  explicit MainThreadWatchdog(std::function<void()> dumpStacks = {}, Clock& clock = Clock::System())
      : dumpStacks(std::move(dumpStacks)), clock(clock), beat(clock.Now()), checkedAt(beat) {}

  // Starts calling Check once a second. After a gap longer than LongestNap the count starts again.
  void Start();
  void Beat() { beat = clock.Now(); }
  void SetPaused(bool value);
  void Check();

 private:
  const std::function<void()> dumpStacks;
  Clock& clock;
  std::atomic<double> beat;
  std::atomic<bool> paused = false;
  double checkedAt;
  bool reported = false;
  std::optional<Thread> thread;
};

}  // namespace orvessa
