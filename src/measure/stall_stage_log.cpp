/*
 * Times stages and writes a line for those that were slow, within quotas. Begin hands out a Scope
 * that holds the start time, and its end passes the sample to Emit, which picks a severity and
 * asks the current window for permission. The window has no lock: Emit turns away other threads
 * before touching it.
 */
#include "measure/stall_stage_log.h"

#include <array>
#include <atomic>
#include <map>

#include "runtime/format.h"
#include "runtime/log.h"
#include "runtime/main_thread.h"
#include "runtime/reset.h"
#include "runtime/thread.h"

namespace orvessa {
namespace {

struct Severity {
  double fromMs;
  int linesInAll, linesForEachStage;
};
// Ordered by rising threshold, which the search in Emit relies on. The slower the stage, the fewer
// lines are needed to show it.
constexpr std::array<Severity, 3> severities{{{100, 96, 4}, {1000, 24, 2}, {4000, 8, 2}}};
constexpr std::size_t StageLimit = 64;
constexpr double WindowSeconds = 60;

using Counts = std::array<int, severities.size()>;

struct Window {
  double started = 0;
  Counts written{};
  std::map<std::string, Counts, std::less<>> stages;

  bool Admit(std::string_view stage, std::size_t severity) {
    // Limits the memory for stage names: once 64 are known, a new one is refused until the next
    // window.
    if (!stages.contains(stage) && stages.size() == StageLimit) return false;
    int& ofStage = stages[std::string(stage)][severity];
    const Severity& limits = severities[severity];
    // A refused line uses up neither quota, because both counts rise only after this check.
    if (written[severity] >= limits.linesInAll || ofStage >= limits.linesForEachStage) return false;
    ++written[severity];
    ++ofStage;
    return true;
  }
} window;

std::atomic<bool> everyStage = false;
Clock* quotaClock = nullptr;  // none: the system's

}  // namespace

StallStageLog::Scope StallStageLog::Begin(std::string_view stage, std::string_view kind, std::string_view detail) {
  // The empty scope has a start of 0, which makes its Dispose and Capture do nothing.
  if (!everyStage.load(std::memory_order_relaxed) && !stage.starts_with("ui.")) return {};
  return Scope({stage, kind, std::string(detail)});
}

StallStageLog::Sample StallStageLog::Scope::Capture() const {
  if (!started) return {};
  return {sample.stage, sample.kind, sample.detail, Nanoseconds() - started};
}

void StallStageLog::Scope::Dispose() {
  if (!started) return;
  // Setting the start to 0 keeps the destructor from logging again after an explicit Dispose.
  sample.ticks = Nanoseconds() - std::exchange(started, 0);
  Emit(sample);
}

void StallStageLog::Emit(const Sample& sample) {
  const double ms = double(sample.ticks) / 1e6;
  if (ms < severities[0].fromMs || !MainThread::IsCurrent()) return;
  const double now = (quotaClock ? *quotaClock : Clock::System()).Now();
  if (now - window.started >= WindowSeconds) window = {now};
  // Searches from the slowest class down: 1500 ms fails 4000 and stops at 1000, so index 1
  // applies. The check against the lowest threshold above guarantees an end.
  std::size_t severity = severities.size() - 1;
  while (ms < severities[severity].fromMs) --severity;
  if (!window.Admit(sample.stage, severity)) return;
  // There is no collector; the field stays for the tools that read these lines.
  LogInfo(Format(Culture::Invariant(),
                 "OVSLOW stage={0} kind={1} elapsed_ms={2:F1} gc_delta=0/0/0 thread={3} detail={4}", sample.stage,
                 sample.kind, ms, ThreadNumber(), sample.detail));
}

void StallStageLog::Reset(bool developmentBuild, Clock& clock) {
  everyStage = developmentBuild;
  // Only the address is kept, so the clock must live until the next Reset.
  quotaClock = &clock;
  window = {clock.Now()};
  AddRuntimeReset([] { Reset(false); });
}

}  // namespace orvessa
