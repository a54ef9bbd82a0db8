/*
 * Turns failures of the running game into JSON reports and hands them to the store, and keeps the
 * files from which the next start learns how this run ended. The subscriptions made in Listen feed
 * the journal, and most problems then pass through Report, which checks that reports are enabled
 * and within limits, builds the text on the calling thread and stores it on a worker. A fatal
 * error and findings about the previous run bypass those limits. Pump runs after each frame and
 * drives the timers. `gate` guards what other threads may touch: the system text, the limits and
 * the queued exceptions.
 */
#include "diagnostics/reports/problem_reports.h"

#include <unistd.h>

#include <cstdlib>

#include "content/transfer/network_failure_report.h"
#include "diagnostics/reports/previous_session.h"
#include "engine/device/device.h"
#include "engine/device/network_watch.h"
#include "engine/engine.h"
#include "measure/crash_reports.h"
#include "measure/game_performance.h"
#include "runtime/format.h"
#include "runtime/json_writer.h"
#include "runtime/numbers.h"
#include "runtime/preferences.h"
#include "runtime/text.h"
#include "runtime/workers.h"

namespace orvessa {
namespace {

constexpr std::string_view InstallKey = "mobile.diagnostics.install-id";
// Both digit counts must be even, because RandomIdentifier makes two digits of each random byte:
// 32 digits take 16 bytes. 4 << 20 is 4,194,304 bytes.
constexpr std::size_t InstallDigits = 32, SessionDigits = 12, LargestSessionFile = 4 << 20;
constexpr int TitleChars = 200, FirstIssueChars = 140, EventTitleChars = 120;
// The system often sends this warning to an app that has just been resumed, without any real shortage.
constexpr double ResumeGraceSeconds = 5;
// Indexed by `reachability`, which Tick clamps to 0..NetworkWatch::Local, so the order must follow
// those values and Local must not exceed 2.
constexpr const char* ReachabilityNames[] = {"NotReachable", "ReachableViaCarrierDataNetwork",
                                             "ReachableViaLocalAreaNetwork"};

std::string PidLine() { return Concat("pid: ", getpid(), '\n'); }

// The title is part of the key in Admit, so errors with the same root cause count as repeats
// whatever wraps them.
std::string TitleOf(const std::exception& error) {
  const std::exception& root = RootCause(error);
  return std::string(Cut16(Concat(ErrorName(root), ": ", root.what()), TitleChars));
}

// Shortens the paths of the player's files, which can contain the name of his account on the PC.
std::string WithoutHome(std::string text, const FilePath& dataFolder) {
  const char* home = std::getenv("HOME");
  // HOME goes first: a data folder inside it then already starts with "~". The last slash of
  // "/root" is at 0, so that folder is skipped, while in "/home/x" it is at 5 and the folder is
  // replaced.
  for (const std::string& folder : {std::string(home ? home : ""), dataFolder.string()}) {
    // A folder at the root, such as "/root", tells no name, and other paths may contain it.
    if (folder.rfind('/') != 0) text = Replace(text, folder, "~");
  }
  return text;
}

// Keeps one id across runs. A stored value of any other length, such as the empty default on the
// first start, is replaced and saved at once.
std::string StoredInstallId() {
  std::string id = Prefs().GetText(InstallKey, "");
  if (id.size() == InstallDigits) return id;
  id = RandomIdentifier(InstallDigits);
  Prefs().Set(InstallKey, id);
  Prefs().Save();
  return id;
}

}  // namespace

// The two files from which the next start learns how this run has ended. Only one thread writes at a time, and an older
// log never replaces a newer one. While another client runs in the same folder, the files belong to that client and are
// not changed.
class ProblemReports::SessionFiles : public std::enable_shared_from_this<SessionFiles> {
 public:
  // Reads the old files before Install overwrites the marker. Members are initialized in the order
  // of their declaration, so the two paths must stay declared before `remains`, and `remains`
  // before `areOthers`.
  explicit SessionFiles(const FilePath& root)
      : marker(root / "session.open"),
        log(root / "session.log"),
        remains{TextOf(marker), TextOf(log)},
        areOthers(StillRuns(remains)) {}

  // Returns the files of the previous run.
  SessionRemains TakeRemains() {
    // Moves the texts out, so that a log of up to 4 MiB is not held for the whole run; a second
    // call returns empty texts. Another running client's files are also returned as empty, or its
    // run would be taken for one that has ended.
    SessionRemains taken = std::exchange(remains, {});
    return areOthers ? SessionRemains() : taken;
  }
  void WriteMarker(std::string_view text) {
    if (areOthers) return;
    const std::lock_guard lock(gate);
    Quietly([&] { WriteFileSafely(marker, text); });
  }
  void WriteLogLater(std::string text) {
    if (areOthers) return;
    // The number is taken here, when posting, and not when the worker runs. If log 2 is written
    // before log 1, logWritten is 2 and log 1 is dropped. The shared pointer keeps this object
    // alive until the job is done, even after ProblemReports is gone.
    PostToWorker([self = shared_from_this(), text = std::move(text), number = ++logsPosted] {
      const std::lock_guard lock(self->gate);
      if (number < self->logWritten) return;
      self->logWritten = number;
      Quietly([&] { WriteFileSafely(self->log, text); });
    });
  }
  void Close() {
    if (areOthers) return;
    const std::lock_guard lock(gate);
    // Makes each log still queued count as outdated, so that none is written after closing. The
    // lock lets a write in progress finish first.
    logWritten = std::numeric_limits<int>::max();
    Quietly([&] { DeleteFile(marker); });
  }

 private:
  // A failure to read or decode leaves the text empty, just as for a file that does not exist.
  static std::string TextOf(const FilePath& file) {
    std::string text;
    Quietly([&] { text = DecodeUtf8(ReadFile(file, LargestSessionFile)); });
    return text;
  }

  const FilePath marker, log;
  SessionRemains remains;
  const bool areOthers;
  std::mutex gate;
  int logsPosted = 0, logWritten = 0;
};

ProblemReports::ProblemReports(Engine& engine, const FilePath& dataFolder, Clock& clock)
    : store(std::make_shared<ReportStore>(dataFolder / "diagnostics/pending", engine.device.facts.appVersion)),
      engine(engine),
      clock(clock),
      dataFolder(dataFolder),
      version(engine.device.facts.appVersion),
      deviceText(DeviceText(engine.device.facts)),
      sessionId(RandomIdentifier(SessionDigits)),
      files(std::make_shared<SessionFiles>(dataFolder / "diagnostics")),
      reachability(NetworkWatch::Local) {
  // A constructor that throws leaves no object, so a failed setup is logged and the game goes on
  // without it.
  try {
    Install();
  } catch (const std::exception& error) {
    LogWarning("[CrashReports] disabled: ", error.what());
  }
}

// The hooks go first, because their handlers use `this`. Worker jobs that still store a report
// share ownership of the store, so they may finish after this object is destroyed.
ProblemReports::~ProblemReports() {
  hooks.clear();
  store->Dispose();
  files->Close();
}

// The order matters: each report contains installId, and handlers may run on other threads once
// Listen has subscribed them, so the id is set before. The system text must exist before
// ReportPreviousSession, whose reports include it.
void ProblemReports::Install() {
  store->enabled = CrashReports::Enabled();
  installId = StoredInstallId();
  MakeFolders(dataFolder / "diagnostics/pending");
  Listen();
  RefreshSystem();
  journal.Event(Concat("start ", version, " pid ", getpid()));
  ReportPreviousSession();
  files->WriteMarker(
      Concat("started: ", RoundTripTime(clock.Utc()), "\nversion: ", version, "\nstate: running\n", PidLine()));
}

void ProblemReports::Listen() {
  hooks.push_back(AddLogSink([this](const LogLine& line) { OnLog(line); }));
  hooks.push_back(CrashReports::Happened().Subscribe([this](std::string_view text) { journal.Event(text); }));
  hooks.push_back(CrashReports::Reported().Subscribe(
      [this](const CrashReports::Problem& problem) { Report(problem.kind, problem.title, problem.details); }));
  hooks.push_back(LostErrors().Subscribe([this](const std::exception& error) { OnLostError(error); }));
  hooks.push_back(engine.lowMemory.Subscribe([this] { OnLowMemory(); }));
  hooks.push_back(engine.pauseChanged.Subscribe([this](bool paused) { Paused(paused); }));
  hooks.push_back(engine.frameEnded.Subscribe([this] { Pump(); }));
  SetFatalHandler([this](const std::exception* error) { ReportEnd(error); });
  // Kept among the hooks, so that clearing them also removes the fatal handler, which uses `this`.
  hooks.emplace_back([] { SetFatalHandler({}); });
}

// Goes straight to StoreLater, so these reports neither count toward SessionLimit nor are held
// back as repeats. `game` stays empty, since a snapshot taken now would describe this run.
void ProblemReports::ReportPreviousSession() {
  const PreviousSessionFindings found =
      PreviousSession(files->TakeRemains(), engine.device.exitRecords.get(), clock.Utc());
  if (!found.event.empty()) journal.Event(found.event);
  if (!store->enabled) return;
  for (const auto& report : found.reports)
    StoreLater(
        {.kind = report.kind, .title = report.title, .details = report.details, .previousLog = report.previousLog});
}

// ---- Events that lead to reports

void ProblemReports::OnLog(const LogLine& line) {
  // The journal returns false for a repeated line, so an exception logged many times in a row is
  // queued once. The queue holds at most 80 between two frames.
  if (!journal.OnLog(line) || line.level != LogLevel::Exception) return;
  const std::lock_guard lock(gate);
  if (exceptions.size() < SessionLimit)
    exceptions.push_back({std::string(Cut16(line.message, TitleChars)), std::string(line.stack)});
}

void ProblemReports::OnLostError(const std::exception& error) {
  std::unique_lock lock(gate);
  // The error was also logged just before, and a single report of it is enough.
  if (!exceptions.empty() && exceptions.back().stack == DescribeBirth(error)) exceptions.pop_back();
  // Report locks the same mutex in Admit, and std::mutex is not recursive, so keeping it locked
  // would hang here.
  lock.unlock();
  Report("task-exception", TitleOf(error), DescribeError(error));
}

// Calls Store directly, since the process may be gone before a worker gets to the job. The limits
// of Admit do not apply, so earlier reports cannot crowd this one out.
void ProblemReports::ReportEnd(const std::exception* error) {
  if (!store->enabled) return;
  Quietly([&] {
    store->Store("fatal-exception", Build({"fatal-exception", error ? TitleOf(*error) : ": ",
                                           error ? DescribeError(*error) : "", CrashReports::Snapshot()}));
  });
}

void ProblemReports::OnLowMemory() {
  // resumedAt starts at minus infinity, so a warning before the first resume is never taken for
  // one caused by it. After a resume at 100, a warning at 103 is counted and logged as an event
  // but not reported.
  const bool onResume = clock.Now() - resumedAt < ResumeGraceSeconds;
  ++lowMemoryWarnings;
  RefreshSystem();
  journal.Event(Concat("Android low-memory warning #", lowMemoryWarnings, onResume ? " (on resume)" : ""));
  if (!onResume && ++lowMemoryReported <= LowMemoryReports)
    Report("low-memory", "Android low-memory warning", System());
}

void ProblemReports::Paused(bool paused) {
  if (paused) {
    pausedAt = clock.Now();
  } else {
    resumedAt = clock.Now();
    // Takes the pause out of the next frame's time, which would otherwise look like a long freeze.
    frames.SpentPaused(resumedAt - pausedAt);
  }
  journal.Event(paused ? "minimized" : "resumed");
  // Saves the log now instead of at the next timer, because Android can end a process in the
  // background without running any more of its code.
  Tick(/*saveLog=*/true);
  files->WriteMarker(Concat("version: ", version, "\nstate: ", paused ? "background" : "running",
                            "\nat: ", RoundTripTime(clock.Utc()), '\n', PidLine()));
  if (!paused) store->Kick();
}

// ---- The frame

void ProblemReports::Pump() {
  if (const double seconds = frames.Frame(engine.frame.delta); seconds > FrameCounters::FreezeSeconds)
    journal.Event(Concat("freeze ", TruncateTo<std::int64_t>(RoundEven(seconds * 1000)), " ms"));
  // Follows a change of the player's choice within a frame. Kick checks `enabled` itself, so
  // switching off starts nothing, while switching on sends what is waiting.
  if (const bool allowed = CrashReports::Enabled(); store->enabled.exchange(allowed) != allowed) store->Kick();

  std::unique_lock lock(gate);
  // Takes the whole queue and unlocks before reporting, because Report locks `gate` again and
  // other threads may log meanwhile.
  const std::vector<LoggedException> logged = std::exchange(exceptions, {});
  lock.unlock();
  for (const LoggedException& exception : logged) Report("exception", exception.title, exception.stack);

  const double now = clock.Now();
  if (!ticks.Due(now)) return;
  // The slower timers are only asked on a tick, which comes every 2 seconds at most, so their
  // intervals stretch to the next tick.
  Tick(saves.Due(now));
  if (sends.Due(now)) store->Kick();
}

void ProblemReports::Tick(bool saveLog) {
  if (engine.device.network) reachability = Clamp(engine.device.network->Reachability(), 0, NetworkWatch::Local);
  CrashReports::RefreshContext();
  if (snapshots.Due(clock.Now())) RefreshSystem();
  if (flushes.Due(clock.Now())) FlushIssues();
  // saveLog is tested first because TakeDirty clears the mark: asked on a tick that does not save,
  // it would make the next save skip these changes.
  if (!saveLog || !journal.TakeDirty()) return;
  files->WriteLogLater(Concat(journal.LogText(), "\n--- context ---\n", CrashReports::Snapshot(), "\n--- system ---\n",
                              System(), "\n--- events ---\n", journal.EventsText(), "\n--- issues ---\n",
                              journal.IssuesText()));
}

void ProblemReports::RefreshSystem() {
  // Collected before locking, so that threads which call System() do not wait for the device
  // queries.
  std::string text = SystemSnapshot(engine, frames, lowMemoryWarnings, dataFolder);
  const std::lock_guard lock(gate);
  system = std::move(text);
}

std::string ProblemReports::System() const {
  const std::lock_guard lock(gate);
  return system;
}

// Puts all new problems into one report, so a burst of them uses up one of the session's 80
// reports.
void ProblemReports::FlushIssues() {
  const std::vector<std::string> lines = journal.FlushIssues();
  if (lines.empty()) return;
  Report("issues", Concat(lines.size(), " new problem(s): ", Cut16(lines.front(), FirstIssueChars)), Join(lines, "\n"));
}

// ---- The report

void ProblemReports::Report(std::string_view kind, std::string_view title, std::string_view details) {
  // `enabled` comes first, so that calls made while reports are off use up no limit. The line
  // break keeps kind and title apart in the key.
  if (!store->enabled || !Admit(Concat(kind, '\n', title))) return;
  StoreLater({kind, title, details, CrashReports::Snapshot()});
  journal.Event(Concat("report ", kind, ": ", Cut16(title, EventTitleChars)));
}

// Checks and counts under one lock, so that two threads cannot both take the last place. With
// RepeatSeconds at 300, a key accepted at 100 is refused at 399 and accepted again at 400; a
// refusal does not extend the wait.
bool ProblemReports::Admit(std::string key) {
  const std::lock_guard lock(gate);
  const auto last = sent.find(key);
  if (reports >= SessionLimit || (last != sent.end() && clock.Now() - last->second < RepeatSeconds)) return false;
  sent[std::move(key)] = clock.Now();
  ++reports;
  return true;
}

// Build runs here, not on the worker: the document only holds views, whose texts may be gone by
// then. The job owns its strings and does not use `this`.
void ProblemReports::StoreLater(const Document& document) {
  PostToWorker(
      [store = store, kind = std::string(document.kind), json = Build(document)] { store->Store(kind, json); });
}

std::string ProblemReports::Build(const Document& document) const {
  const bool ofThisRun = document.previousLog.empty();
  JsonWriter json;
  // Each value passes through here, so that the folder names are replaced in all fields, logs and
  // stack traces included.
  const auto add = [&json, this](std::string_view key, std::string_view value) {
    json.Name(key);
    json.Text(WithoutHome(Replace(value, "\r", ""), dataFolder));
  };
  json.BeginObject();
  add("kind", document.kind);
  add("title", document.title);
  add("time_utc", RoundTripTime(clock.Utc()));
  add("local_time", FormatTime(clock.Utc(), "yyyy-MM-dd HH:mm:ss zzz"));
  add("version", version);
  add("install", installId);
  add("session", sessionId);
  add("device", deviceText);
  add("network", ReachabilityNames[reachability]);
  add("memory", Concat("managed_mb: ", GamePerformance::HeapUsed() >> 20));
  add("game", document.game);
  // A report with a previousLog is about the previous run, so the journal's events and issues,
  // which belong to this one, are left out and the system text is marked as current.
  add("system", (ofThisRun ? "" : "(current session) ") + System());
  add("events", ofThisRun ? journal.EventsText() : "");
  add("issues", ofThisRun ? journal.IssuesText() : "");
  add("details", document.details);
  add("net_failure", NetworkFailureReport::Text());
  add("log", ofThisRun ? journal.LogText() : std::string(document.previousLog));
  json.EndObject();
  return json.Take();
}

}  // namespace orvessa
