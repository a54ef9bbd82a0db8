#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/clock.h"

namespace orvessa {

// Writes a line for each stage of the main thread that took 100 ms or more, within quotas for each minute. Outside
// development builds only stages whose name begins with "ui." are timed.
class StallStageLog {
 public:
  // Stage and kind are constant texts. The kinds are "sync", "sync_elapsed" and "await_wall".
  struct Sample {
    std::string_view stage, kind;
    std::string detail;
    std::int64_t ticks = 0;  // nanoseconds; 0: nothing to log
  };

  class [[nodiscard]] Scope {
   public:
    Scope() = default;
    Scope(const Scope&) = delete;
    ~Scope() { Dispose(); }
    void Dispose();
    // Returns the sample without logging it, for a stage whose end is detected elsewhere.
    Sample Capture() const;

   private:
    friend StallStageLog;
    explicit Scope(Sample sample) : sample(std::move(sample)), started(Nanoseconds()) {}
    Sample sample;
    std::int64_t started = 0;
  };

  static Scope Begin(std::string_view stage, std::string_view kind = "sync", std::string_view detail = {});
  static void Emit(const Sample& sample);
  // Called at start-up. `clock` determines the minutes of the quotas.
  static void Reset(bool developmentBuild, Clock& clock = Clock::System());
};

}  // namespace orvessa
