/*
 * Checks the instruments that measure the game: frame counters and scopes, flags from a startup
 * file, load stages, stall lines, the load profile and crash reports. They keep their state in
 * static members, so the tests switch recording on, feed in samples and then read the totals, the
 * log or the written file. Many of them count on purpose what is refused or lost, because quotas
 * and fixed capacities are part of what the instruments promise.
 */
#include <gmock/gmock.h>

#include <thread>

#include "measure/asset_load_diagnostics.h"
#include "measure/crash_reports.h"
#include "measure/game_performance.h"
#include "measure/load_profiler.h"
#include "measure/perf_flags.h"
#include "measure/stall_stage_log.h"
#include "measure/startup_timeline.h"
#include "runtime/preferences.h"
#include "runtime/reset.h"
#include "runtime/text.h"
#include "support/allocations.h"
#include "support/await.h"
#include "support/log_lines.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

using support::Await;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;
using Loads = AssetLoadDiagnostics;
using Performance = GamePerformance;

// Ends a frame as the game would: its samples go into the window first, and only then is the frame
// cleared.
void NextRecordedFrame() {
  Performance::CommitFrame();
  Performance::ResetFrame();
}

void Record() {
  // Begin has no effect while recording is locked, so Unlock must come first.
  Performance::Unlock();
  Performance::Begin();
  Performance::AcceptSamples(true);
}

TEST(Measuring, SwitchedOffItKeepsAndAllocatesNothing) {
  Performance::Begin();  // still locked
  Performance::AcceptSamples(true);
  // Counting starts after the setup. The names below are long, so copying one into a std::string
  // would allocate and show up, and the inner block ends the scopes before the count is read.
  const support::Allocations allocations;
  {
    const auto scope = Performance::Measure("Actors.SomethingWithALongName");
    Performance::Increment("Network.EventsApplied", 1);
    const auto flow = Loads::BeginFlow("a-job-with-a-rather-long-name");
    const auto stage = Loads::Measure(AssetLoadStage::GlbRead);
    const auto stall = StallStageLog::Begin("actors.Spawn", "sync", "a detail that would be allocated");
    LoadProfiler::SpanSince("chunk", "a name that would be allocated", 1);
  }
  EXPECT_EQ(allocations.Count(), 0);
  EXPECT_TRUE(Performance::Scopes().empty());
  EXPECT_FALSE(Performance::IsRecording());
}

TEST(GamePerformance, FoldsFramesIntoAWindow) {
  Record();
  const auto handle = Performance::Handle("UI.Work");
  EXPECT_EQ(Performance::Handle("UI.Work").id, handle.id);
  Performance::AddTicks(handle, 30);
  Performance::AddTicks("UI.Work", 10);
  for (int value : {5, -2}) Performance::Counter("gauge", value);
  NextRecordedFrame();
  NextRecordedFrame();
  Performance::AddTicks(handle, 20);
  Performance::Counter("gauge", 4);
  NextRecordedFrame();

  const auto& scope = Performance::Scopes()[0];
  const auto& gauge = Performance::Counters()[0].window;
  // Adding ticks three times gives 30 + 10 + 20 = 60. The maximum is 30, the largest single
  // addition, not the 40 of the first frame. The empty second frame leaves no trace.
  EXPECT_EQ(std::tie(scope.calls, scope.totalTicks, scope.maxTicks), std::tuple(3, 60, 30));
  EXPECT_EQ(std::tie(gauge.count, gauge.min, gauge.max, gauge.last, gauge.total), std::tuple(3, -2, 5, 4, 7));
  Performance::ResetWindow();
  // Read through the references taken before the reset: the entries stay in place and only their
  // values are cleared.
  EXPECT_EQ(scope.calls + gauge.count, 0);
}

TEST(GamePerformance, CountsWhatItRefuses) {
  Record();
  // 96 characters are accepted, while 97 and the empty name are refused, which makes the first two
  // of five rejections.
  for (const std::string& name : {std::string(96, 'a'), std::string(97, 'a'), std::string()})
    (void)Performance::Measure(name);
  // The name of 96 letters already holds one of 256 places, so "scope255" is the third rejection.
  // The empty handle below is the fourth.
  for (int i = 0; i < 256; ++i) (void)Performance::Measure(Concat("scope", i));
  (void)Performance::Measure(Performance::ScopeHandle());
  Performance::Increment("events", 1);
  // "events" is already an incremented counter, so using it as a gauge is the fifth rejection.
  Performance::Counter("events", 1);
  Await(RunOnWorker([] { Performance::Counter("elsewhere", 1); }));
  {
    const auto crossing = Performance::Measure("scope0");
    NextRecordedFrame();
  }
  const auto lost = Performance::Lost();
  EXPECT_EQ(std::tie(lost.rejectedNames, lost.wrongThreadCalls, lost.crossFrameScopes), std::tuple(5, 1, 1));
  // Index 1 is "scope0". Only its call in the loop counts, as the one that crossed a frame was
  // dropped.
  EXPECT_EQ(Performance::Scopes()[1].calls, 1);

  auto stale = Performance::Measure("scope200");
  Record();
  // This scope belongs to the recording before the restart, so closing it must not count as a loss
  // in the new one.
  stale.Dispose();
  Performance::Counter("events", 1);
  EXPECT_EQ(Performance::Lost().rejectedNames + Performance::Lost().crossFrameScopes, 0);
}

TEST(PerfFlags, TheStartupFileSetsWhatItCanAndSkipsTheRest) {
  const support::TempFolder folder;
  std::vector<std::string> changed;
  const auto subscription = PerfFlags::Changed().Subscribe([&](std::string_view key) { changed.emplace_back(key); });
  // There is no file yet, so nothing changes.
  PerfFlags::LoadStartupFlags(folder.Path());
  // A tab, a carriage return and extra spaces are accepted. The second bench line, a line with a
  // third word and a value that is no number have no effect.
  WriteFileSafely(folder.Path() / "perf-startup.txt",
                  "bench\t-1\r\n# note\nBENCH 0\ndircache 0 x\nglows on\n bbdepth  7\npanel 0\nserverpacks 0\ncrowd 9");
  PerfFlags::LoadStartupFlags(folder.Path());
  EXPECT_THAT(changed, ElementsAre("bench", "bbdepth", "panel", "serverpacks", "crowd"));
  EXPECT_TRUE(PerfFlags::bench && PerfFlags::dirCache && !PerfFlags::serverPacks);
  // The three results are joined: bbdepth is limited from 7 to 2, panel is 0, and an unknown key
  // gives "?".
  EXPECT_EQ(PerfFlags::Value("bbdepth") + PerfFlags::Value("panel") + PerfFlags::Value("other"), "20?");
  EXPECT_EQ(Prefs().GetInt("mobile.graphics.crowdgpu"), 2);
  EXPECT_THAT(PerfFlags::Compact(), AllOf(StartsWith("bench=1 loadpriority=1 "), Not(HasSubstr("serverpacks"))));
  ResetRuntime();
  EXPECT_FALSE(PerfFlags::bench);
}

TEST(AssetLoadDiagnostics, StagesCarryTheirFlowAndOutcomeAcrossThreads) {
  Loads::Enable();
  CancelSource cancel;
  cancel.Cancel();
  Task<> job;
  {
    const auto outer = Loads::BeginFlow("npc_1.a");
    const auto inner = Loads::BeginFlow("inner");
    // The job starts while both flows are open. Its stages carry the outer one, and they keep it
    // on the worker even after the block has ended.
    job = RunOnWorker([token = cancel.Token()] {
      (void)Loads::Measure(AssetLoadStage::HttpHeaders, token);
      auto slow = Loads::Measure(AssetLoadStage::HttpBodyDisk);
      slow.ReceivedBytes(40);
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
      slow.Complete();
    });
  }
  Await(job);
  (void)Loads::BeginFlow("no/job");
  (void)Loads::Measure(AssetLoadStage::BlobVerify);

  std::vector<Loads::Observation> seen(Loads::Capacity);
  const auto drained = Loads::Drain(seen);
  std::vector<std::string> lines;
  for (const auto& one : std::span(seen).first(drained.count))
    lines.push_back(Concat(one.stage, ' ', one.flow.job, ' ', one.outcome));
  // Each line holds the stage, the job and the outcome: 2 for a cancelled token, 1 for a completed
  // stage, and 3 for one that ended without Complete.
  EXPECT_THAT(lines, ElementsAre("13 npc_1.a 2", "14 npc_1.a 1", "15  3"));
  EXPECT_EQ(std::tie(drained.receivedBytes, drained.admissionDropped), std::tuple(40, 1));
  // The buffer must have room for the full capacity of 256, even when there is less to drain.
  EXPECT_THROW(Loads::Drain(std::span(seen).first(255)), ArgumentError);
}

TEST(AssetLoadDiagnostics, AFullRingLosesAndAFrozenOneKeeps) {
  Loads::Enable();
  // Two more than the ring holds, so two are lost.
  for (int i = 0; i < 258; ++i) (void)Loads::Measure(AssetLoadStage::BindJob);
  auto open = Loads::Measure(AssetLoadStage::BindJob);
  // Freeze returns the number of stages still open. The one closed afterwards is not recorded, so
  // the count stays at 256 and the loss at 2.
  EXPECT_EQ(Loads::Freeze(), 1);
  open.Dispose();
  std::vector<Loads::Observation> seen(Loads::Capacity);
  const auto drained = Loads::Drain(seen);
  EXPECT_EQ(std::tie(drained.count, drained.ringDropped), std::tuple(256, 2));
  EXPECT_EQ(Loads::Drain(seen).count, 0);
}

TEST(StallStageLog, KeepsToItsQuotasForAMinute) {
  // Static, because the log keeps using the clock it was given after this test has ended.
  static ManualClock clock;
  support::LogLines log;
  StallStageLog::Reset(false, clock);
  const auto stall = [](std::string stage, double ms, int times) {
    for (int i = 0; i < times; ++i) StallStageLog::Emit({stage, "sync", "x", std::int64_t(ms * 1e6)});
  };
  stall("quick", 99.9, 1);
  stall("a", 150, 9);
  stall("a", 4500, 9);
  // A stage may write four ordinary lines a minute. The very long stalls have a quota of their
  // own, two lines here.
  EXPECT_EQ(log.Count("stage=a kind=sync elapsed_ms=150.0 "), 4);
  EXPECT_EQ(log.Count("elapsed_ms=4500.0"), 2);
  for (int i = 0; i < 30; ++i) stall(Concat("b", i), 150, 4);
  // The 30 stages offer 120 lines, but only 92 fit beside the four of "a" into the 96 for all
  // stages. The two long ones come on top.
  EXPECT_EQ(log.Count("OVSLOW"), 96 + 2);
  clock.Advance(60);
  stall("a", 150, 1);
  EXPECT_EQ(log.Count("OVSLOW"), 96 + 3);
  EXPECT_TRUE(StallStageLog::Begin("actors.Spawn").Capture().stage.empty());
  EXPECT_EQ(StallStageLog::Begin("ui.build").Capture().stage, "ui.build");
}

class LoadProfile : public testing::Test {
 protected:
  // The body of a destructor runs before the members are destroyed, so the profiler is reset while
  // its clock and folder still exist.
  ~LoadProfile() override { ResetRuntime(); }

  std::vector<std::string> Saved() {
    // The profile must be closed before it is read, or its last lines could be missing.
    LoadProfiler::Shutdown();
    const auto files = ListFolder(profiles);
    EXPECT_EQ(files.size(), 1u);
    const std::string text = DecodeUtf8(ReadFile(files.at(0).path, 64 << 20));
    const auto lines = Split(TrimEnd(text), '\n');
    return {lines.begin(), lines.end()};
  }

  support::TempFolder folder;
  FilePath profiles = folder.Path() / "load-profile";
  ManualClock clock;
  support::LogLines log;
};

TEST_F(LoadProfile, IsWrittenUntilThePlayerHasBeenInTheWorldForAWhile) {
  MakeFolders(profiles);
  WriteFileSafely(profiles / "load-old.jsonl", "");
  // Four days old, which is enough for it to be removed: Saved expects a single file.
  SetWritten(profiles / "load-old.jsonl", clock.Utc() - 4 * 86400 * TicksPerSecond);
  LoadProfiler::Install(folder.Path(), {.app = "1.0", .ramMb = 2048}, clock);
  StartupTimeline timeline(clock);
  LoadProfiler::Span("read", "a", 1.25, 2, 0, -1, "x\t\"y\"");
  // The first probe only sets the starting point. The gap of 31.25 ms after it is no hitch, but
  // the next one of 62.5 ms is, and it is dated by its start at 31.3.
  LoadProfiler::ProbeFrame();
  clock.Advance(0.03125);
  LoadProfiler::ProbeFrame();
  clock.Advance(0.0625);
  LoadProfiler::ProbeFrame();
  timeline.Mark("files");
  timeline.Log("ready");
  LoadProfiler::Mark("world.ready");
  // The end line is dated 93.75 ms plus 21 s, which gives 21093.8, and its reason is the time
  // spent in the world.
  clock.Advance(21);
  EXPECT_THAT(Saved(), ElementsAre(StartsWith(R"({"t":"meta","s":0,"app":"1.0","engine":"")"),
                                   R"({"t":"span","c":"read","n":"a","s":1.3,"d":2.0,"b":0,"x":"x \"y\"","th":0})",
                                   HasSubstr(R"("n":"hitch","s":31.3,"d":62.5)"), HasSubstr(R"("n":"files")"),
                                   R"({"t":"mark","n":"startup.ready","s":93.8})", HasSubstr("world.ready"),
                                   R"({"t":"end","s":21093.8,"x":"in world"})"));
  // The log cuts 93.75 ms down to 93, where the profile rounds it to 93.8.
  EXPECT_EQ(log.Count("OVStartupTiming files=93 outcome=ready total=93ms"), 1);
}

TEST_F(LoadProfile, IsDisabledWhenItsFolderCannotBeMade) {
  WriteFileSafely(profiles, "a file in its place");
  LoadProfiler::Install(folder.Path(), {}, clock);
  EXPECT_FALSE(LoadProfiler::Active());
  EXPECT_EQ(log.Count("OVLoadProfile disabled · "), 1);
}

TEST(CrashReports, CarryTheGamesStateFromAnyThreadAndRepeatsStayOutOfTheLog) {
  const support::LogLines log;
  std::vector<std::string> contexts;
  const Subscription listening = CrashReports::Reported().Subscribe(
      [&](const CrashReports::Problem& problem) { contexts.emplace_back(problem.context); });
  // Answers once and throws from the second call on, so the contexts below show when it was asked:
  // neither the repeat nor the report from another thread asks again, and both reuse the last
  // answer.
  Subscription installed = CrashReports::Install([asked = 0]() mutable {
    if (++asked > 1) throw DataError("no state");
    return "in the lobby";
  });
  CrashReports::Report("ui", "first");
  CrashReports::Report("ui", "first");
  std::thread([] { CrashReports::Report("net-failure", "first"); }).join();
  CrashReports::Report("ui", "second");
  installed.Reset();
  CrashReports::Report("ui", "third");
  EXPECT_THAT(contexts, ElementsAre("in the lobby", "in the lobby", "in the lobby", "context failed: DataError", ""));
  EXPECT_EQ(log.Count("[Problem] ui: first\nin the lobby"), 1);
  // Five reports give four lines: the repeat reaches the listeners but not the log.
  EXPECT_EQ(log.Count("[Problem]"), 4);
}

}  // namespace
}  // namespace orvessa
