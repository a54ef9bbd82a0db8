#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/clock.h"

namespace orvessa {

// A stopwatch for the stages of one start-up. It feeds the load profiler and ends with one line in the log.
class StartupTimeline {
 public:
  explicit StartupTimeline(Clock& clock = Clock::System()) : clock(clock), started(clock.Now()) {}

  // A stage has ended.
  void Mark(std::string_view stage);
  void Log(std::string_view outcome);

 private:
  std::int64_t ElapsedMs() const;

  Clock& clock;
  double started;
  std::int64_t last = 0;
  std::string text = "OVStartupTiming";
};

}  // namespace orvessa
