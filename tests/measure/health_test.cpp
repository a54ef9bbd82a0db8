/*
 * Checks that repeated trouble is reported sparingly: stalls of the main thread, memory warnings
 * and steps that fail in each frame. Time is passed in or advanced by hand, so no test waits.
 */
#include <gmock/gmock.h>

#include "measure/crash_reports.h"
#include "measure/main_thread_watchdog.h"
#include "measure/memory_pressure.h"
#include "measure/run_step.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

TEST(MainThreadWatchdog, SpeaksOnceForEachStallInTheForeground) {
  const support::LogLines log;
  ManualClock clock;
  int dumps = 0;
  MainThreadWatchdog watchdog([&] { ++dumps; }, clock);
  // Lets the seconds pass without a beat, checks after each, then beats and returns the total of
  // dumps so far.
  const auto stall = [&](int seconds) {
    for (int second = 0; second < seconds; ++second) {
      clock.Advance(1);
      watchdog.Check();
    }
    watchdog.Beat();
    return dumps;
  };
  EXPECT_EQ(stall(9), 0);
  // The dump comes at 10 s, and the other 15 s of this stall add none.
  EXPECT_EQ(stall(25), 1);
  EXPECT_EQ(stall(11), 2);
  clock.Advance(3600);  // the machine has slept
  watchdog.Check();
  EXPECT_EQ(stall(9), 2);
  watchdog.SetPaused(true);
  EXPECT_EQ(stall(60), 2);
  EXPECT_EQ(log.Count("OVWatchdog main thread stalled 10 s"), 2);
}

TEST(MemoryPressure, TrimsOnceInFifteenSeconds) {
  int trims = 0;
  const Subscription counting = MemoryPressure::Trim().Subscribe([&] { ++trims; });
  // 105 is only 5 s after the trim at 100 and is ignored, while 116 is 16 s after it.
  for (const double now : {100, 105, 116}) MemoryPressure::Raise(now);
  EXPECT_EQ(trims, 2);
}

TEST(RunStep, AFaultThatRecursIsLoggedAndReportedOnce) {
  const support::LogLines log;
  int reports = 0;
  const Subscription counting = CrashReports::Reported().Subscribe([&](const auto&) { ++reports; });
  for (int frame = 0; frame < 100; ++frame) EXPECT_FALSE(RunStep("doors", [] { throw DataError("no hinge"); }));
  RunStep("ships", [] { throw DataError("no sail"); });
  EXPECT_EQ(log.Count("[Client] doors failed"), 1);
  // One for "doors", however often it failed, and one for "ships".
  EXPECT_EQ(reports, 2);
}

}  // namespace
}  // namespace orvessa
