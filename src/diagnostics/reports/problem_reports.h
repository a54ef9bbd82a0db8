#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "diagnostics/reports/report_journal.h"
#include "diagnostics/reports/report_store.h"
#include "diagnostics/reports/system_snapshot.h"

namespace orvessa {

// Creates reports for the game's developers: calls of CrashReports, logged exceptions, new problems in the log, low
// memory, and a run that did not end properly. Nothing is stored or sent unless the player allows it. Created and
// destroyed on the main thread.
class ProblemReports {
 public:
  static constexpr int SessionLimit = 80, LowMemoryReports = 3;
  static constexpr double RepeatSeconds = 5 * 60;

  ProblemReports(Engine& engine, const FilePath& dataFolder, Clock& clock);
  ~ProblemReports();

  // Any thread. Reports of the same kind and title are accepted once in five minutes.
  void Report(std::string_view kind, std::string_view title, std::string_view details);

  // For an error that ends the program: stores the report before returning. Null for an error of unknown type.
  void ReportEnd(const std::exception* error);

  const std::shared_ptr<ReportStore> store;

 private:
  class SessionFiles;
  struct Document {
    std::string_view kind, title, details, game, previousLog{};
  };
  struct LoggedException {
    std::string title, stack;
  };
  // A timer that is due at once, and then in regular intervals.
  struct Every {
    bool Due(double now) { return now >= next && (next = now + seconds, true); }
    double seconds, next = 0;
  };

  void Install();
  void Listen();
  void ReportPreviousSession();
  void OnLog(const LogLine& line);
  void OnLostError(const std::exception& error);
  void OnLowMemory();
  void Paused(bool paused);
  void Pump();
  void Tick(bool saveLog);
  void RefreshSystem();
  void FlushIssues();
  bool Admit(std::string key);
  std::string Build(const Document& document) const;
  void StoreLater(const Document& document);
  std::string System() const;

  Engine& engine;
  Clock& clock;
  const FilePath dataFolder;
  const std::string version, deviceText, sessionId;
  std::string installId;
  ReportJournal journal{clock};
  const std::shared_ptr<SessionFiles> files;

  FrameCounters frames;
  Every ticks{2}, saves{10}, sends{60}, snapshots{10}, flushes{60};
  double pausedAt = 0, resumedAt = -std::numeric_limits<double>::infinity();
  int lowMemoryWarnings = 0, lowMemoryReported = 0;
  std::atomic<int> reachability;

  mutable std::mutex gate;
  std::string system;
  std::map<std::string, double> sent;
  int reports = 0;
  std::vector<LoggedException> exceptions;  // reported in the next frame, outside the call by the log

  std::vector<Subscription> hooks;
};

}  // namespace orvessa
