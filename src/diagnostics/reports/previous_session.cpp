/*
 * Works out how earlier runs of the program ended and returns a report for each end worth telling.
 * PreviousSession first goes through the exit records, if it was given access to them, and falls
 * back on the marker and log left by the last run when no new record carries that run's pid. The
 * time of the newest record seen is kept in the preferences, so that a later start skips the
 * records up to it. StillRuns is a separate check on the pid in the marker: whether that process
 * is alive and runs the same program.
 */
#include "diagnostics/reports/previous_session.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "engine/device/exit_records.h"
#include "runtime/format.h"
#include "runtime/preferences.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using engine::ExitRecord;
using engine::ExitRecords;
using Report = PreviousSessionFindings::Report;

constexpr std::string_view SeenKey = "mobile.diagnostics.exit-seen";
constexpr int RecordsRead = 8, TraceLines = 4000, ForegroundImportance = 100, VisibleImportance = 200;
constexpr std::size_t LongestDetails = 200'000;
constexpr std::int64_t OldestMilliseconds = 72 * 3600 * 1000;

enum class Notable { Never, OnScreen, Always };
// OnScreen is the default, so a reason listed without a second value, or a number outside the
// table, is reported only if the process was on screen.
struct ExitReason {
  std::string_view name;
  Notable notable = Notable::OnScreen;
};
// Indexed by the system's numbers.
constexpr ExitReason ExitReasons[] = {
    {"unknown"},
    {"exit-self", Notable::Never},
    {"signaled"},
    {"low-memory", Notable::Always},
    {"crash-java", Notable::Always},
    {"crash-native", Notable::Always},
    {"anr", Notable::Always},
    {"init-failure", Notable::Always},
    {"permission-change"},
    {"excessive-resources", Notable::Always},
    {"user-requested", Notable::Never},
    {"user-stopped", Notable::Never},
    {"dependency-died", Notable::Always},
    {"other"},
    {"freezer"},
    {"package-state", Notable::Never},
    {"package-updated", Notable::Never},
};

ExitReason ReasonOf(const ExitRecord& record) {
  return record.reason >= 0 && record.reason < std::ssize(ExitReasons) ? ExitReasons[record.reason] : ExitReason{};
}

// Lower numbers are more prominent: 100 and 200 count as on screen, 400 does not.
bool WasOnScreen(const ExitRecord& record) { return record.importance <= VisibleImportance; }

bool IsNotable(const ExitRecord& record) {
  const Notable notable = ReasonOf(record).notable;
  return notable == Notable::Always || (notable == Notable::OnScreen && WasOnScreen(record));
}

// Returns 0 if there is no pid line or its number cannot be read. With several such lines the last
// one counts.
int PidOf(std::string_view marker) {
  constexpr std::string_view prefix = "pid: ";
  int pid = 0;
  for (const std::string_view line : Split(marker, '\n')) {
    if (line.starts_with(prefix)) pid = ParseInteger<int>(line.substr(prefix.size())).value_or(0);
  }
  return pid;
}

// Returns an empty text if the process does not exist or is not accessible.
std::string ProgramOf(int pid) {
  constexpr std::string_view replaced = " (deleted)";  // added when a newer build has replaced the file
  std::error_code unknown;
  std::string program = std::filesystem::read_symlink(Concat("/proc/", pid, "/exe"), unknown);
  if (program.ends_with(replaced)) program.resize(program.size() - replaced.size());
  return program;
}

void AppendTrace(ExitRecords& records, const ExitRecord& record, std::string& details) {
  try {
    const std::vector<std::string> trace = records.Trace(record.time, TraceLines);
    if (!trace.empty()) details += "--- ANR trace ---\n";
    for (const std::string& line : trace) {
      // The size is checked before a line is added, so the text can pass the limit by up to one
      // line.
      if (details.size() < LongestDetails) details += line + '\n';
    }
  } catch (const std::exception& error) {
    details += Concat("trace unavailable: ", ErrorName(error), '\n');
  }
}

Report ReportOf(ExitRecords& records, const ExitRecord& record, bool lastSession, const std::string& log) {
  // A reason of 42 is outside the table and has no name, so the report becomes exit-reason-42.
  const std::string_view known = ReasonOf(record).name;
  const std::string name = known.empty() ? Concat("reason-", record.reason) : std::string(known);
  const char* place = record.importance <= ForegroundImportance ? " (foreground)"
                      : WasOnScreen(record)                     ? " (visible)"
                                                                : " (background)";
  std::string details;
  const auto line = [&details](const auto&... pieces) { details += Concat(pieces..., '\n'); };
  line("reason: ", name, " (", record.reason, ')');
  line("description: ", record.description);
  line("status: ", record.status);
  line("importance: ", record.importance, place);
  line("time: ", FormatTime(FromUnix(record.time / 1000), "yyyy-MM-dd HH:mm:ss zzz"));
  line("pss_mb: ", record.pssKib >> 10, ", rss_mb: ", record.rssKib >> 10);
  line("pid: ", record.pid, lastSession ? " (last session)" : "", ", process: ", record.process);
  if (name == "anr") AppendTrace(records, record, details);
  // The log was left by the last run, so a record of another run goes without it.
  return {"exit-" + name,
          Concat("Previous run ended: ", name, WasOnScreen(record) ? " while on screen" : " in background"),
          std::move(details), lastSession ? log : ""};
}

// Returns whether one of the new records belongs to the last run.
bool ReadExitReasons(ExitRecords& records, const SessionRemains& remains, UtcTicks now, std::vector<Report>& reports) {
  const int previousPid = PidOf(remains.marker);
  const std::int64_t seen = ParseDigits<std::int64_t>(Prefs().GetText(SeenKey, "0")).value_or(0);
  std::int64_t newest = seen;
  bool matched = false;
  for (const ExitRecord& record : records.Latest(RecordsRead)) {
    if (record.time <= seen) continue;
    // Moves on before the checks for age and reason, so a record that gives no report is not
    // looked at again either.
    newest = std::max(newest, record.time);
    const bool lastSession = previousPid != 0 && record.pid == previousPid;
    matched |= lastSession;
    if (IsNotable(record) && ToUnix(now) * 1000 - record.time <= OldestMilliseconds)
      reports.push_back(ReportOf(records, record, lastSession, remains.log));
  }
  if (newest != seen) {
    Prefs().Set(SeenKey, Concat(newest));
    Prefs().Flush();  // at once, or a crash at every start would be reported again each time
  }
  // True even if the matching record gave no report: a last run that the user closed must not be
  // taken for a crash because of its marker.
  return matched;
}

}  // namespace

bool StillRuns(const SessionRemains& remains) {
  const int pid = PidOf(remains.marker);
  // A marker with the pid of this very process comes from an ended run whose number was given out
  // again.
  if (pid <= 0 || pid == getpid()) return false;
  const std::string program = ProgramOf(pid);
  // The number may now belong to another program, so the program files must match too.
  return !program.empty() && program == ProgramOf(getpid());
}

PreviousSessionFindings PreviousSession(const SessionRemains& remains, ExitRecords* records, UtcTicks now) {
  PreviousSessionFindings found;
  try {
    if (records && ReadExitReasons(*records, remains, now, found.reports)) return found;
  } catch (const std::exception& error) {
    // The failure is only noted; the marker is still checked below.
    found.event = Concat("exit info failed: ", ErrorName(error));
  }
  if (remains.marker.empty() || remains.marker.find("state: background") != std::string::npos) return found;
  found.reports.push_back(
      {"crash",
       records ? "Previous session ended in the foreground without quitting (no Android exit record)"
               : "Previous session ended in the foreground without quitting (native crash, ANR or OOM kill)",
       remains.marker, remains.log});
  return found;
}

}  // namespace orvessa
