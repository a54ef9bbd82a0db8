#pragma once

#include <string>
#include <vector>

#include "measure/base.h"
#include "runtime/clock.h"

namespace engine {
class ExitRecords;
}

namespace orvessa {

// What the run before has left behind. Each is empty when it is not there.
struct SessionRemains {
  std::string marker, log;
};

// It is not over: its process lives, and is another one of this program.
bool StillRuns(const SessionRemains& remains);

struct PreviousSessionFindings {
  struct Report {
    std::string kind, title, details, previousLog;
  };
  std::vector<Report> reports;
  std::string event;  // why the system's records could not be read
};

// A crash, or a kill by the system, leaves no time for a report: the next start makes it. Each of the system's records
// counts once. `records` may be none.
PreviousSessionFindings PreviousSession(const SessionRemains& remains, engine::ExitRecords* records, UtcTicks now);

}  // namespace orvessa
