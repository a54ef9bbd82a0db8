#pragma once

#include <deque>
#include <mutex>
#include <string>
#include <vector>

#include "measure/base.h"
#include "runtime/clock.h"
#include "runtime/collections.h"
#include "runtime/log.h"

namespace orvessa {

// Recent history for the reports: the last events, the end of the log, and each distinct problem once. All of it is
// limited in size. Any thread.
class ReportJournal {
 public:
  static constexpr std::size_t EventLimit = 100, IssueLimit = 300, LogLines = 600;
  static constexpr int LineChars = 600, StackChars = 2000;

  explicit ReportJournal(const Clock& clock) : clock(clock) {}

  void Event(std::string_view text);
  // Returns false for a line that only repeats the previous one.
  bool OnLog(const LogLine& line);
  // Returns a line for each problem that was not returned before.
  std::vector<std::string> FlushIssues();
  // Returns whether anything was added since the last call.
  bool TakeDirty();

  std::string EventsText() const;
  std::string IssuesText() const;
  std::string LogText() const;

 private:
  struct Issue {
    int count = 0;
    std::string sample;
    UtcTicks first = 0, last = 0;
    char level = 'E';
    bool reported = false;
  };

  void Observe(const LogLine& line);
  std::string RepeatLine() const;

  const Clock& clock;
  mutable std::mutex gate;
  std::deque<std::string> events, log;
  OrderedMap<std::string, Issue> issues;
  std::string lastLogMessage;
  LogLevel lastLogLevel = LogLevel::Info;
  int repeatedLog = 0;
  bool dirty = false;
};

}  // namespace orvessa
