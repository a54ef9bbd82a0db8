/*
 * Splits the time since construction into consecutive stages, collects them as text and writes
 * that text with the total at the end.
 */
#include "measure/startup_timeline.h"

#include <utility>

#include "measure/load_profiler.h"
#include "runtime/log.h"
#include "runtime/numbers.h"

namespace orvessa {

std::int64_t StartupTimeline::ElapsedMs() const { return TruncateTo<std::int64_t>((clock.Now() - started) * 1000); }

void StartupTimeline::Mark(std::string_view stage) {
  // With marks at 120 and 300 ms the durations are 120 and 180. The profiler's span is dated back
  // by that duration.
  const std::int64_t elapsed = ElapsedMs(), duration = elapsed - std::exchange(last, elapsed);
  LoadProfiler::Span("startup", stage, LoadProfiler::Now() - double(duration), double(duration));
  text += Concat(' ', stage, '=', duration);
}

void StartupTimeline::Log(std::string_view outcome) {
  LoadProfiler::Mark(Concat("startup.", outcome));
  LogInfo(text, " outcome=", outcome, " total=", ElapsedMs(), "ms");
}

}  // namespace orvessa
