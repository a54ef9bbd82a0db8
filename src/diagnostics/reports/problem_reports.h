#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "diagnostics/reports/report_journal.h"
#include "diagnostics/reports/report_store.h"
#include "diagnostics/reports/system_snapshot.h"

namespace orvessa {

// Turns what goes wrong into reports for the game's makers: what is said to CrashReports, logged exceptions, new
// problems of the log, short memory, and a run that did not end well. While the player does not allow it, nothing is
// stored or sent. It is made and ended on the main thread.
class ProblemReports {
 public:
  static constexpr int SessionLimit = 80, LowMemoryReports = 3;
  static constexpr double RepeatSeconds = 5 * 60;

  ProblemReports(Engine& engine, const FilePath& dataFolder, Clock& clock);
  ~ProblemReports();

  // Any thread. The same kind and title count once in five minutes.
  void Report(std::string_view kind, std::string_view title, std::string_view details);

  // For an error that ends the program: there is no later. Null when it is of unknown kind.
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
  // Fires at once, and then again and again.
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
  std::vector<LoggedException> exceptions;  // reported by the next frame, outside the log's call

  std::vector<Subscription> hooks;
};

}  // namespace orvessa
