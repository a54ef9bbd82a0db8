#pragma once

#include <string>
#include <vector>

#include "measure/base.h"
#include "runtime/clock.h"

namespace engine {
class ExitRecords;
}

namespace orvessa {

// Files left behind by the previous run. Each text is empty if the file does not exist.
struct SessionRemains {
  std::string marker, log;
};

// True if the run has not ended: its process is alive, and is another one of this program.
bool StillRuns(const SessionRemains& remains);

struct PreviousSessionFindings {
  struct Report {
    std::string kind, title, details, previousLog;
  };
  std::vector<Report> reports;
  std::string event;  // why the system's records could not be read
};

// Reports a crash of the previous run, or its termination by the system: neither leaves time for a report, so the next
// start makes it. Each of the system's records is reported once. `records` may be null.
PreviousSessionFindings PreviousSession(const SessionRemains& remains, engine::ExitRecords* records, UtcTicks now);

}  // namespace orvessa
