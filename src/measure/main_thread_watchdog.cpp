#include "measure/main_thread_watchdog.h"

#include "measure/game_performance.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "runtime/workers.h"

namespace orvessa {

void MainThreadWatchdog::Start() {
  if (thread) return;
  Beat();
  thread.emplace("OVWatchdog", ThreadPriority::High, [this](Thread& self) {
    while (self.Sleep(1)) Check();
  });
}

void MainThreadWatchdog::SetPaused(bool value) {
  Beat();
  paused = value;
}

void MainThreadWatchdog::Check() {
  // While the machine sleeps or the process is stopped, this thread does not run either.
  if (clock.Now() - std::exchange(checkedAt, clock.Now()) > LongestNap) Beat();
  const bool watching = !paused;  // before the beat, which a resume renews first
  const double silent = clock.Now() - beat;
  const bool stalled = watching && silent >= StallSeconds;
  if (std::exchange(reported, stalled) || !stalled) return;
  LogError("OVWatchdog main thread stalled ", RoundTo<std::int64_t>(silent), " s · job workers ", WorkerCount(),
           " · gc +0/0/0 heap ", GamePerformance::HeapUsed() >> 20,
           dumpStacks ? " MB · dumping thread stacks (SIGQUIT)" : " MB");
  try {
    if (dumpStacks) dumpStacks();
  } catch (const std::exception& error) {
    LogError("OVWatchdog dump failed · ", error.what());
  }
}

}  // namespace orvessa
