/*
 * Follows a problem from the moment it happens until a server accepts the report, and checks how
 * often it is told, what the text contains and what is kept out of it. Reporting connects the
 * report store of a rig to a ReportServer, and Arrived drives that store until nothing is under
 * way. The last tests take single parts: the sandbox as receiver, the journal, the frame counters,
 * and the verdict on how the previous run ended, which rests on a marker file and the system's
 * exit records.
 */
#include "diagnostics/reports/problem_reports.h"

#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "diagnostics/reports/previous_session.h"
#include "engine/device/exit_records.h"
#include "measure/crash_reports.h"
#include "protocol/deployment.h"
#include "runtime/compression.h"
#include "runtime/preferences.h"
#include "runtime/workers.h"
#include "sandbox/sandbox_content.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// Answers every request with `status`, and keeps the requests that it has accepted.
class ReportServer final : public HttpTransport {
 public:
  // A refused request is not kept, so a report that arrives later must have been sent again by the
  // store.
  Task<HttpResponse> Send(HttpRequest request, CancelToken) override {
    const std::lock_guard lock(gate);
    if (status == 200) accepted.push_back(std::move(request));
    return Task<HttpResponse>::Done({.status = status});
  }
  // Empties the list, so a report that is sent twice shows up in a later call.
  std::vector<HttpRequest> Take() {
    const std::lock_guard lock(gate);
    return std::exchange(accepted, {});
  }

  // Atomic because tests change it without taking the lock under which Send reads it.
  std::atomic<int> status = 200;

 private:
  std::mutex gate;
  std::vector<HttpRequest> accepted;
};

// Takes the body to be gzipped UTF-8, so each test that reads a text checks the packing as well.
std::string TextOf(const HttpRequest& request) {
  return DecodeUtf8(Unpacker(*request.body, Packing::Gzip, 1 << 22).ReadToEnd());
}

template <class Rig>
struct Reporting : Rig {
  // The comma sets the flag first, so that the base is already built with reports turned on.
  explicit Reporting(RigOptions options = {}) : Rig((options.problemReports = true, options)) {
    // A report sent to this plain http address would land in a server that no test reads, and
    // would be missing from Arrived.
    Store().UseOrigin(Uri::Parse("http://plain.invalid/").value(), std::make_shared<ReportServer>());
    Store().UseOrigin(Uri::Parse("https://content.invalid:8443/android/").value(), server);
  }

  ReportStore& Store() { return *this->app.Reports()->store; }
  // Returns the accepted reports after a whole pass that began when all of them were stored.
  std::vector<HttpRequest> Arrived() {
    this->player.Frame();
    // A pass that is already running may have begun before the last report was stored. The second
    // pass cannot have.
    for (int pass = 0; pass < 2; ++pass) {
      Store().Kick();
      this->Until([&] { return WorkersAreIdle() && !Store().Sending(); });
    }
    return server->Take();
  }
  std::vector<std::string> ArrivedKinds() {
    std::vector<std::string> kinds;
    for (const HttpRequest& request : Arrived()) kinds.push_back(*request.headers.Find("X-Report-Kind"));
    return kinds;
  }

  const std::shared_ptr<ReportServer> server = std::make_shared<ReportServer>();
};

TEST(ProblemReports, AReportWaitsWhileTheServerIsAwayAndArrivesOnce) {
  Reporting<ClientRig> rig;
  rig.server->status = 503;
  // The same problem twice gives a single report, which has to outlast the refusals.
  for (int i = 0; i < 2; ++i) CrashReports::Report("world-load", "No \"land\"", "a\r\n\tb");
  EXPECT_THAT(rig.Arrived(), IsEmpty());

  rig.server->status = 200;
  const std::vector<HttpRequest> arrived = rig.Arrived();
  ASSERT_EQ(arrived.size(), 1u);
  // The host and port come from the origin, but its /android/ path is dropped.
  EXPECT_EQ(arrived[0].uri.Text(), "https://content.invalid:8443/crash-reports");
  EXPECT_EQ(arrived[0].headers.Find("X-Report-Kind"), "world-load");
  // The raw strings are JSON text: quotes, line break and tab are escaped, and the carriage return
  // before the line break is gone.
  EXPECT_THAT(TextOf(arrived[0]),
              AllOf(testing::StartsWith(R"({"kind":"world-load","title":"No \"land\"","time_utc":")"),
                    HasSubstr(R"("details":"a\n\tb")"), HasSubstr(R"("game":"stage: )")));
  EXPECT_THAT(rig.Arrived(), IsEmpty());
}

TEST(ProblemReports, NothingIsKeptWithoutThePlayersLeave) {
  Reporting<ClientRig> rig;
  CrashReports::SetEnabled(false);
  // A frame passes after each switch, so that the client can take in the setting before the next
  // problem comes.
  rig.player.Frame();
  CrashReports::Report("ui", "unwanted");
  CrashReports::SetEnabled(true);
  rig.player.Frame();
  LogException("[Test] A step failed", IoError("wanted"));
  EXPECT_THAT(rig.ArrivedKinds(), ElementsAre("exception"));
}

TEST(ProblemReports, AFailureIsReportedOnceHoweverManyHearOfIt) {
  ManualClock clock;
  Reporting<ClientRig> rig({.clock = &clock});
  // Gets the reports of the start out of the way, so that the lists below hold nothing else.
  clock.Advance(62);
  rig.Arrived();
  CrashReports::Report("world-load", "The land is missing");
  // Logged problems are gathered and sent about once a minute. After 62 s there must be no second
  // report about the failure that has already had its own.
  clock.Advance(62);
  EXPECT_THAT(rig.ArrivedKinds(), ElementsAre("world-load"));

  // Nobody waits for a detached task, so its failure would otherwise go unnoticed.
  Task<>::Failed(std::make_exception_ptr(IoError("lost"))).Detach();
  EXPECT_THAT(rig.ArrivedKinds(), ElementsAre("task-exception"));

  // Runs during the frame that Arrived plays. The exception is caught here and must be reported
  // all the same.
  MainThread::Post([&] { EXPECT_THROW(rig.app.Run(), InvalidOperationError) << "inside a frame"; });
  EXPECT_THAT(rig.ArrivedKinds(), ElementsAre("fatal-exception"));
}

TEST(ProblemReports, OnlyARunThatDiedOnTheScreenIsReportedByTheNext) {
  enum class End { Quit, Killed, KilledInTheBackground };
  for (const End end : {End::Quit, End::Killed, End::KilledInTheBackground}) {
    const support::TempFolder data;
    const FilePath marker = data.Path() / "diagnostics/session.open";
    // Holds the marker as it was while the client ran. Leaving the block below is an orderly quit,
    // and writing these bytes back afterwards makes the folder look as if the process had been
    // killed.
    Bytes left;
    {
      Reporting<ClientRig> rig({.dataFolder = data.Path()});
      LogInfo("last words");
      rig.engine.SetPaused(true);
      rig.engine.Step();
      // The marker follows the engine's state, so the last switch decides whether the run seems to
      // have died on the screen or behind another app.
      rig.engine.SetPaused(end == End::KilledInTheBackground);
      rig.engine.Step();
      // The marker is written by a worker, so reading it earlier could give an older state.
      rig.Until(WorkersAreIdle);
      left = ReadFile(marker, 1024);
    }
    if (end != End::Quit) WriteFileSafely(marker, left);
    const std::vector<HttpRequest> arrived = Reporting<ClientRig>({.dataFolder = data.Path()}).Arrived();
    ASSERT_EQ(arrived.size(), end == End::Killed ? 1u : 0u) << int(end);
    if (end == End::Killed)
      EXPECT_THAT(TextOf(arrived[0]), AllOf(HasSubstr("without quitting"), HasSubstr("I last words")));
  }
}

TEST(ProblemReports, AClientThatStillRunsIsNotReportedByAnother) {
  const support::TempFolder data;
  // The marker needs the number of a process that really lives. The child does nothing but wait,
  // and would leave through _exit, which skips the parent's test code and exit handlers.
  const pid_t other = fork();
  if (other == 0) {
    pause();
    _exit(0);
  }
  const std::string marker = Concat("state: running\npid: ", other, '\n');
  data.Write("diagnostics/session.open", marker);
  const auto arrived = [&] {
    Reporting<ClientRig> rig({.dataFolder = data.Path()});
    // Pausing and resuming would normally rewrite the marker, but while its owner lives the second
    // client must leave it alone.
    rig.engine.SetPaused(true);
    rig.engine.Step();
    rig.engine.SetPaused(false);
    return rig.ArrivedKinds();
  };
  EXPECT_THAT(arrived(), IsEmpty());
  EXPECT_EQ(data.ReadText("diagnostics/session.open"), marker);

  kill(other, SIGKILL);
  // A killed child keeps its process number until its parent has waited for it, and would still
  // look alive to the next client.
  waitpid(other, nullptr, 0);
  EXPECT_THAT(arrived(), ElementsAre("crash"));
}

TEST(ProblemReports, NewProblemsAreReportedWithoutWhatThePlayerTyped) {
  Reporting<WindowRig> rig;
  rig.expectsErrors = true;
  rig.Open(GameWindowKind::Chat);
  rig.Type("#chat-message", "тайное слово");
  rig.Tap("#chat-submit");
  LogError("OVWatchdog main thread stalled 10 s");
  // Lets the minute pass after which the gathered problems are sent.
  rig.Advance(62);

  std::string all;
  for (const HttpRequest& request : rig.Arrived()) all += TextOf(request);
  EXPECT_THAT(all, AllOf(HasSubstr(R"("kind":"issues")"), HasSubstr("[E] ×1 OVWatchdog main thread stalled 10 s")));
  // The logged error must bring none of these along: neither the account, nor the chat text, nor
  // the key used for reporting.
  for (const std::string& secret :
       {rig.servers.Login(), rig.servers.Password(), std::string("тайное"), Deployment::Current().reportKey})
    EXPECT_THAT(all, Not(HasSubstr(secret)));
}

TEST(ProblemReports, PathsDoNotTellTheNameOfThePlayersAccount) {
  const support::TempFolder home;
  // Has to be set before the client is built. Besides this folder, the client's own data folder is
  // also written as ~, as the third path shows.
  setenv("HOME", home.Path().c_str(), 1);
  Reporting<ClientRig> rig;
  LogInfo("ready · ", home.Path().string(), "/packs/1");
  CrashReports::Report("world-load", Concat("Cannot open ", home.Path().string(), "/packs/2"),
                       Concat("at ", rig.folder.Path().string(), "/packs/3"));
  const std::vector<HttpRequest> arrived = rig.Arrived();
  ASSERT_EQ(arrived.size(), 1u);
  EXPECT_THAT(TextOf(arrived[0]),
              AllOf(HasSubstr("ready · ~/packs/1"), HasSubstr("Cannot open ~/packs/2"), HasSubstr("at ~/packs/3")));
}

TEST(ProblemReports, AHomeFolderAtTheRootIsNotTakenOutOfOtherPaths) {
  // Blind replacement would spoil the address below: "/" occurs all through it, and "/data" stands
  // in its middle.
  for (const char* home : {"", "/", "/data"}) {
    setenv("HOME", home, 1);
    Reporting<ClientRig> rig;
    CrashReports::Report("world-load", "Cannot open https://content/data/1", "");
    const std::vector<HttpRequest> arrived = rig.Arrived();
    ASSERT_EQ(arrived.size(), 1u);
    EXPECT_THAT(TextOf(arrived[0]), HasSubstr("https://content/data/1")) << home;
  }
}

TEST(ProblemReports, TheSandboxTakesThem) {
  const support::TempFolder pending;
  const SandboxContent content(pending.Path());
  ClientRig rig;
  const auto store = std::make_shared<ReportStore>(pending.Path(), "1");
  // Stores one more than the limit. No origin is known yet, so nothing can leave, and the count
  // must stop at PendingFiles.
  for (std::size_t i = 0; i <= ReportStore::PendingFiles; ++i) store->Store("exit-crash-native", "{}");
  EXPECT_EQ(ListFolder(pending.Path()).size(), ReportStore::PendingFiles);
  // Learning of an origin is enough to start the sending; no Kick is needed.
  store->UseOrigin(SandboxContent::Origin(), content.Network());
  rig.Until([&] { return !store->Sending(); });
  EXPECT_THAT(ListFolder(pending.Path()), IsEmpty());
  EXPECT_THAT(rig.log.All(LogLevel::Info), testing::Contains(HasSubstr("has arrived: exit-crash-native")));
}

TEST(ReportJournal, FoldsRepeatsAndCountsProblemsThatDifferInNumbersAsOne) {
  const ManualClock clock;
  ReportJournal journal(clock);
  // Ten equal lines become one line and a note of the nine repeats.
  for (int i = 0; i < 10; ++i) journal.OnLog({LogLevel::Warning, "Player moved"});
  EXPECT_THAT(journal.LogText(), testing::EndsWith(" W Player moved\n    (previous line repeated ×9)"));
  for (const char* text : {"Request Timed Out after 30 s", "Request Timed Out after 5 s", "Не удалось войти"})
    journal.OnLog({LogLevel::Warning, text});
  // The two timeouts differ only in their numbers, so they count as one problem under the text
  // that came first. The ten moves were warnings too but are not listed, so the level alone does
  // not make a problem.
  EXPECT_THAT(journal.FlushIssues(), ElementsAre("[W] ×2 Request Timed Out after 30 s", "[W] ×1 Не удалось войти"));
  EXPECT_THAT(journal.FlushIssues(), IsEmpty());
}

TEST(FrameCounters, TimeInTheBackgroundIsNoFrameTime) {
  FrameCounters frames;
  // Of the next frame's 40.25 s, 40 were spent paused, which leaves the 250 ms shown as the worst
  // frame.
  frames.SpentPaused(40);
  frames.Frame(40.25);
  // 0.25 s and 955 times 0.0625 s make 59.9375 s, just short of a minute, so there is no summary
  // yet. One more frame makes exactly 60 s and 957 frames, 15.95 a second, shown as 16.0.
  for (int i = 0; i < 955; ++i) frames.Frame(0.0625);
  EXPECT_EQ(frames.LastMinute(), "");
  frames.Frame(0.0625);
  EXPECT_EQ(frames.LastMinute(), "last_minute: fps_avg 16.0, worst_frame_ms 250, frames>100ms 1, frames>500ms 0\n");
}

TEST(PreviousSession, TheSystemsRecordDecidesAndCountsOnce) {
  struct Records final : ExitRecords {
    std::vector<ExitRecord> Latest(int) override { return {record}; }
    std::vector<std::string> Trace(std::int64_t, int) override { return {"main"}; }
    std::string DumpThreads() override { return {}; }
    ExitRecord record;
  } records;
  constexpr std::int64_t Now = 1'800'000'000, Day = 86'400;
  // The marker names process 77. A record of that process settles the matter, even where it leads
  // to no report, as in the first row and the one that is fourteen days old. The record of process
  // 5 does not match, so the marker alone speaks. Reason 17 is reported by its number, and the
  // titles show importance 100 as on screen and 400 as background.
  const struct {
    int reason, importance, pid;
    std::int64_t age;
    std::vector<std::string> titles;
  } cases[] = {
      {10, 100, 77, 1, {}},
      {3, 400, 77, 1, {"Previous run ended: low-memory in background"}},
      {5, 100, 77, 14 * Day, {}},
      {17, 100, 77, 1, {"Previous run ended: reason-17 while on screen"}},
      {2, 400, 5, 1, {"Previous session ended in the foreground without quitting (no Android exit record)"}},
  };
  const ClientRig rig;
  for (const auto& [reason, importance, pid, age, titles] : cases) {
    // Forgets which records were seen, so that one case does not silence the next.
    Prefs().Set("mobile.diagnostics.exit-seen", "0");
    // Records carry milliseconds, while Now and age are in seconds.
    records.record = {(Now - age) * 1000, reason, importance, pid};
    std::vector<std::string> found;
    for (const auto& report : PreviousSession({"state: running\npid: 77\n"}, &records, FromUnix(Now)).reports)
      found.push_back(report.title);
    EXPECT_EQ(found, titles);
    // The second look has no marker and the same record, and must not report that run again.
    EXPECT_THAT(PreviousSession({}, &records, FromUnix(Now)).reports, IsEmpty());
  }
}

}  // namespace
}  // namespace orvessa
