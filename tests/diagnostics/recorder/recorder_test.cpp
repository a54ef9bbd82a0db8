/*
 * Runs the performance recorder through whole recordings on a clock that moves only when a test
 * says so, then reads back the JSON lines it wrote. A test starts a recording, plays frames, and
 * finishes; finishing waits for the writer before any file is read. The first frame after a start
 * or a resume only sets the start time, so the tests play one more frame than they expect rows.
 * The engine's step timing, phone telemetry, the benchmark policy, sandbox scenarios and the
 * readable report are tested here as well, partly without a recording.
 */
#include "diagnostics/recorder/game_performance_recorder.h"

#include <gmock/gmock.h>

#include "diagnostics/sandbox/performance_report.h"
#include "diagnostics/sandbox/sandbox_scenarios.h"
#include "engine/device/device.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "runtime/json_document.h"
#include "runtime/text.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/scripted_services.h"
#include "support/temp_folder.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {
namespace {

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

// A player's game, whose frames take as long as a case says.
class Recorder : public EngineFixture {
 protected:
  // The first call must give nothing, because recording is still locked. Unlocking has to come
  // between the two calls, or the second would have no recorder to dereference.
  static GamePerformanceRecorder& Unlocked(SceneObject& object, Engine& engine, Clock& clock, const FilePath& folder) {
    EXPECT_FALSE(GamePerformanceRecorder::Ensure(object, engine, clock, folder));
    GamePerformance::Unlock();
    return *GamePerformanceRecorder::Ensure(object, engine, clock, folder);
  }

  // Work is added before the clock moves and the engine steps, so that it belongs to the frame
  // this step completes. Zero work adds no scope at all.
  void Frame(double ms = 20, std::int64_t workNs = 0) {
    if (workNs) GamePerformance::AddTicks("Game.Work", workNs);
    clock.Advance(ms / 1000);
    Step();
  }
  // Stops the recording and returns its records in order.
  std::vector<std::string> Finish(std::string_view reason = "manual") {
    recorder.StopRecording(reason);
    // The writer finishes in its own time after the stop. Reading sooner could find a file without
    // its last lines.
    StepUntil([&] { return recorder.Writer()->Finished(); });
    EXPECT_EQ(recorder.Writer()->Error(), "");
    std::vector<std::string> lines;
    for (const FileInfo& file : ListFolder(recorder.DirectoryPath())) {
      // The folder may hold files of other runs, so only names with this run's id are read.
      if (file.path.string().find(recorder.RunId()) == std::string::npos) continue;
      const std::string text = folder.ReadText(file.path);
      for (const std::string_view line : Split(Trim(text), '\n')) {
        // Parsed only as a check on the line; the result is not used.
        JsonDocument whole(line);
        lines.emplace_back(line);
      }
    }
    return lines;
  }
  // Returns "type reason" for all records but frames and telemetry.
  static std::vector<std::string> Story(const std::vector<std::string>& lines) {
    std::vector<std::string> story;
    for (const std::string& line : lines) {
      const JsonDocument document(line);
      const std::string_view type = document.Root().Find("type")->Text();
      const auto reason = document.Root().Find("reason");
      // Telemetry depends on time rather than on what a case does, so it would blur the sequence.
      // Windows stay in, as a bare "window", because they carry no reason.
      if (type == "telemetry") continue;
      story.push_back(reason && !reason->IsNull() ? Concat(type, ' ', reason->Text()) : std::string(type));
    }
    return story;
  }
  // Joins the frames of all windows into one list, whatever window they were in. A null cell
  // becomes NAN, so tests can tell a missing value from zero; a window without frames adds no row.
  static std::vector<std::vector<double>> Rows(const std::vector<std::string>& lines) {
    std::vector<std::vector<double>> rows;
    for (const std::string& line : lines) {
      const JsonDocument document(line);
      const auto samples = document.Root().Find("samples");
      if (!samples) continue;
      for (const JsonValue& sample : samples->Items()) {
        std::vector<double>& row = rows.emplace_back();
        for (const JsonValue& cell : sample.Items()) row.push_back(cell.IsNull() ? NAN : cell.Double());
      }
    }
    return rows;
  }

  ManualClock clock;
  support::TempFolder folder;
  SceneObject& object = SceneObject::Create("recorder");
  // Initialized from the clock, folder and object above, so it has to stay declared after them.
  GamePerformanceRecorder& recorder = Unlocked(object, engine, clock, folder.Path());
};

TEST_F(Recorder, TellsTheStoryOfARun) {
  // Scenario names are trimmed, which is why the header shows "walk" and why "fight " below makes
  // no second request.
  recorder.StartRecording("  walk\n");
  Frame();  // the first frame only sets the start time
  Frame(30);
  recorder.ChangeScenario("fight");
  recorder.ChangeScenario("fight ");  // the same scenario
  Frame();
  Frame();
  engine.SetFocused(false);
  // The five seconds in the background must not show up as a frame. The frame that the pause cuts
  // off is excluded, and timing starts afresh with the first frame after the focus returns.
  Frame(5000);
  engine.SetFocused(true);
  Frame();
  Frame();
  recorder.SetContentIdentity("release/7");
  // No frame follows, so this request never reaches a frame boundary and is reported as not
  // applied.
  recorder.ChangeScenario("never");
  const std::vector<std::string> lines = Finish();
  EXPECT_THAT(Story(lines), ElementsAre("session", "scenario_requested apply_at_next_frame_boundary", "window",
                                        "scenario completed_frame_boundary", "partial_frame_excluded pause", "window",
                                        "pause application_background_or_unfocused", "resume", "content",
                                        "scenario_requested apply_at_next_frame_boundary",
                                        "scenario_not_applied stop_before_next_frame", "partial_frame_excluded stop",
                                        "window", "stop manual"));
  EXPECT_THAT(lines.front(),
              AllOf(HasSubstr(R"("scenario":"walk")"), HasSubstr(R"("frame_columns":["frame","elapsed_s")"),
                    HasSubstr(R"("run_id":")" + recorder.RunId())));
  std::vector<double> times;
  for (const std::vector<double>& row : Rows(lines)) times.push_back(std::round(row[2]));
  // Four rows remain from eight frames: the two that set a start time and the one in the
  // background give none, and the last 20 follows the resume.
  EXPECT_THAT(times, ElementsAre(30, 20, 20, 20));
  // The two excluded partial frames are those cut off by the pause and by the stop. They do not
  // make the profile incomplete.
  EXPECT_THAT(lines.back(), HasSubstr(R"("incomplete":false,"excluded_partial_frames":2)"));
  EXPECT_EQ(recorder.RecordingStatus(), "Профиль сохранён");
}

TEST_F(Recorder, CountsOnlyTheGroundQueriesOfItsOwnFrames) {
  auto& ground = object.Add<WorldSurfaceChunk>();
  const auto ask = [&](int times) {
    for (int i = 0; i < times; ++i) ground.MayGroundIntersect({});
  };
  // Gives zero as well when the counter does not exist, so only the expected non-zero totals prove
  // that queries were counted.
  const auto counted = [] {
    for (const GamePerformance::CounterData& counter : GamePerformance::Counters())
      if (counter.name == "world.ground_world_bounds_checks") return counter.window.total;
    return 0.0;
  };
  ask(100);
  recorder.StartRecording("");
  // Asked after the start but before the first frame has set the start time, so these do not count
  // either.
  ask(100);
  Frame();
  ask(2);
  Frame();
  EXPECT_EQ(counted(), 2);
  engine.SetFocused(false);
  ask(100);
  Frame();
  engine.SetFocused(true);
  Frame();
  ask(3);
  Frame();
  // The pause closed the earlier window, so its 2 are not added: the total is 3, not 5.
  EXPECT_EQ(counted(), 3);
  Finish();
}

TEST_F(Recorder, RanksTheScopesOfALongFrame) {
  recorder.StartRecording("");
  Frame();
  const auto frame = [&](double ms) {
    // These times are longer than what the engine really does meanwhile, however busy the machine is.
    for (const auto& [name, seconds] : {std::pair("a", 10), {"b", 50}, {"c", 50}, {"d", 20}, {"e", 30}, {"f", 40}})
      GamePerformance::AddTicks(name, seconds * 1'000'000'000LL);
    Frame(ms);
  };
  frame(50);
  frame(51);
  const std::vector<std::string> lines = Finish();
  EXPECT_THAT(lines, Contains(HasSubstr("Bank.JobDescriptorReads")));
  const std::vector<std::vector<double>> rows = Rows(lines);
  ASSERT_EQ(rows.size(), 2u);
  // A frame of exactly 50 ms is not yet long, so its columns from 20 on stay null. The next one,
  // at 51 ms, gets its further scopes listed there.
  EXPECT_THAT(std::vector(rows[0].begin() + 20, rows[0].end()), testing::Each(testing::IsNan()));
  // Scopes with equal times are sorted by id.
  EXPECT_EQ(rows[1][12], rows[0][12]);
  // The longest scope has its own pair of columns, id and milliseconds, in short frames too. Here
  // it is b, and 50 seconds read as 50,000.
  EXPECT_EQ(rows[1][13], 50'000);
  EXPECT_THAT(
      std::vector(rows[1].begin() + 20, rows[1].end()),
      ElementsAre(rows[1][12] + 1, 50'000, rows[1][12] + 4, 40'000, rows[1][12] + 3, 30'000, rows[1][12] + 2, 20'000));
}

TEST_F(Recorder, TimesTheEnginesStepsFromItsStartOn) {
  // Samples are accepted by hand here, since no recording is started that would do it.
  GamePerformance::Begin();
  GamePerformance::AcceptSamples(true);
  EnginePhaseTiming phases(engine.timings);
  const std::int64_t began = Nanoseconds();
  {
    const auto step = engine.timings.Measure(FrameStep::Updates);
    // Installed in the middle of a step on purpose: the step already under way must still be
    // reported once it ends.
    phases.Install();
  }
  // Each scope ends with its pass through the loop, so the steps follow one another and do not
  // nest.
  for (const FrameStep step : {FrameStep::Culling, FrameStep::Drawing, FrameStep::Showing})
    const auto scope = engine.timings.Measure(step);
  phases.Uninstall();
  {
    // Measured after the removal, so no "Engine.Input" may appear among the names.
    const auto step = engine.timings.Measure(FrameStep::Input);
  }
  std::vector<std::string> names;
  for (const GamePerformance::ScopeData& scope : GamePerformance::Scopes()) {
    names.push_back(scope.name);
    // No scope can have lasted longer than the time since this test began. A step under way at the
    // installation and timed from a wrong start would break this bound.
    EXPECT_LE(scope.frameTicks, Nanoseconds() - began) << scope.name;
  }
  EXPECT_THAT(names, ElementsAre("Engine.Updates", "Engine.Culling", "Engine.Drawing", "Engine.Phase.Rendering",
                                 "Engine.Showing", "Engine.Phase.Present"));
  GamePerformance::End();
}

TEST_F(Recorder, FlushesFullWindowsAndEndsAfterItsLongestTime) {
  recorder.StartRecording("long");
  Frame();
  // With the long frame after them these make 514 rows: 512 fill the first window and the other 2
  // go into the second.
  for (int i = 0; i < 513; ++i) Frame(1);
  Frame(GamePerformanceRecorder::MaximumSeconds * 1000);
  EXPECT_FALSE(GamePerformance::IsRecording());
  const std::vector<std::string> lines = Finish();
  // The last window has no frames, only the names of scopes.
  EXPECT_THAT(Story(lines), ElementsAre("session", "window", "window", "window", "stop duration_limit"));
  EXPECT_EQ(JsonDocument(lines[1]).Root().Find("samples")->ItemCount(), 512u);
  EXPECT_EQ(Rows(lines).size(), 514u);
}

TEST_F(Recorder, ReadsAPhonesHeatAndMemoryAside) {
  engine.device.facts.isPhone = true;
  auto& power = PutScripted<ScriptedPower>(engine.device.power);
  auto& memory = PutScripted<ScriptedMemory>(engine.device.memory);
  power.battery = {.level = 0.5f, .status = BatteryStatus::Charging, .celsius = 31.5f};
  power.thermalStatus = 2;
  power.headroom = -1;
  // 300 << 20 bytes are 300 × 1024 = 307200 kilobytes, the figure expected in the record.
  memory.Set(MemoryFigures{.resident = 300 << 20});

  std::vector<std::unique_ptr<GamePerformanceWriter::Telemetry>> records;
  // The callback writes into the list above, which is declared first and so outlives the
  // telemetry.
  DeviceTelemetry telemetry(engine, [&](auto record) { records.push_back(std::move(record)); });
  telemetry.Begin();
  telemetry.Capture(1);
  EXPECT_TRUE(records.empty());  // the record waits for the reading
  StepUntil([&] {
    telemetry.Poll(1.5);
    return !records.empty();
  });
  // Only this one capture fails. The source works again for the next, which shows that the thermal
  // reading stays off while the battery is read again.
  power.failing = true;
  telemetry.Capture(6);
  power.failing = false;
  telemetry.Capture(11);
  ASSERT_EQ(records.size(), 3u);
  std::string text;
  records[0]->Write(text);
  EXPECT_THAT(text,
              AllOf(HasSubstr(R"("battery_temperature_c":31.5,"battery_temperature_availability":"battery_sensor")"),
                    HasSubstr(R"("thermal_headroom":null,"thermal_headroom_availability":"unavailable")"),
                    HasSubstr(R"("android_pss_kb":307200,"android_thermal_status":2)"),
                    HasSubstr(R"("battery_level":0.5,"battery_status":"Charging")")));
  EXPECT_EQ(records[1]->thermalStatus, "jni_failed");
  EXPECT_TRUE(std::isnan(records[1]->pss));  // an old reading is never used again
  EXPECT_EQ(records[1]->pssStatus, "available");
  EXPECT_TRUE(std::isnan(records[2]->thermal));  // heat is left alone after a failure
  EXPECT_EQ(records[2]->batteryTemperatureStatus, "battery_sensor");
}

TEST_F(Recorder, CapturesARoute) {
  const Camera* camera = &SceneObject::Create("camera").Add<Camera>();
  // Has no effect without a recording. The second attempt, during a recording but without a source
  // of poses, only sets a status that asks to wait.
  recorder.StartBenchmarkCapture();
  EXPECT_FALSE(recorder.BenchmarkCapturing());
  recorder.StartRecording("route");
  recorder.StartBenchmarkCapture();
  EXPECT_EQ(recorder.BenchmarkStatus(), "Маршрут: дождитесь входа в мир");
  // The source reads the camera variable anew at each call, so clearing it later makes the pose
  // unavailable without setting another source.
  recorder.SetBenchmarkSource([&] { return BenchmarkPose(1, 2, 3, 4, camera, camera ? "release" : ""); });
  recorder.StartBenchmarkCapture();
  // A capital letter makes the mark invalid; the same word in small letters is accepted.
  recorder.MarkBenchmark("Field");
  EXPECT_EQ(recorder.BenchmarkStatus(), "Маршрут: неверная отметка или лимит 128 отметок");
  recorder.MarkBenchmark("field");
  // Samples are at least a second apart, so frames of 600 ms cannot all give one. Two of the four
  // do.
  for (int i = 0; i < 4; ++i) Frame(600);
  camera = nullptr;
  recorder.SetContentIdentity("next release");
  // The reason contains a line break, and the closing record carries the mark "manual" instead.
  const std::vector<std::string> lines = Finish("a\nb");
  std::vector<std::string> route;
  for (const std::string& line : lines)
    if (line.starts_with(R"({"type":"benchmark_)")) route.push_back(line);
  ASSERT_EQ(route.size(), 5u);
  EXPECT_THAT(route[0], AllOf(HasSubstr(R"("type":"benchmark_manifest")"), HasSubstr(R"("server_xyz":[1,2,3])"),
                              HasSubstr(R"("samples_attempted":0)")));
  EXPECT_THAT(route[1], HasSubstr(R"("marker":"field")"));
  EXPECT_THAT(route[2], HasSubstr(R"("samples_attempted":1)"));
  EXPECT_THAT(route[3], HasSubstr(R"("samples_attempted":2)"));
  EXPECT_THAT(route[4], AllOf(HasSubstr(R"("marker":"manual","content_identity":"next release")"),
                              HasSubstr(R"("pose_available":false,"server_xyz":null)")));
}

TEST(BenchmarkPolicy, TakesAPointASecond) {
  GamePerformanceBenchmarkPolicy policy;
  std::vector<double> taken;
  // 2.1 comes only 0.9 after 1.2. Going back in time, negative times and NAN are refused without
  // disturbing the count, so 2.3 is still taken.
  for (const double time : {0.0, 0.99, 1.2, 2.1, 2.0, -1.0, double(NAN), 2.3})
    if (policy.TakeSample(time)) taken.push_back(time);
  EXPECT_THAT(taken, ElementsAre(0, 1.2, 2.3));
  // Refused because it lies before the last sample at 2.3. It does not use up a mark, as the full
  // number is accepted afterwards, all with the same name and time.
  EXPECT_FALSE(policy.TakeMarker("field", 2));
  for (int i = 0; i < GamePerformanceBenchmarkPolicy::MaximumMarkers; ++i) EXPECT_TRUE(policy.TakeMarker("field", 3));
  EXPECT_FALSE(policy.TakeMarker("field", 3));
}

TEST_F(Recorder, FollowsAScenario) {
  std::vector<std::string> given;
  SandboxScenarios scenarios(clock, [&](std::string_view line) { return given.emplace_back(line); });
  scenarios.Start("02");
  EXPECT_THAT(given, ElementsAre("clear", "mobs clear", "fight off", "crowd 50", "wander on"));
  clock.Advance(5);
  // The manual clock stands still while the engine steps, so the wait cannot run on into later
  // commands of the scenario.
  StepUntil([&] { return given.back() == "report start dunmar-50"; });
  clock.Advance(45);
  StepUntil([&] { return scenarios.Running().empty(); });
  EXPECT_EQ(given.back(), "report stop");

  scenarios.Start("05");
  // 100 × 0.5 is 50, so at 49 the next command is not due yet.
  clock.Advance(49);  // changing a hundred weapons takes longer
  Step();
  EXPECT_EQ(given.back(), "cycleweapons 100 0.5");
  scenarios.Start("04");  // replaces the running scenario
  clock.Advance(9);
  Step();
  EXPECT_EQ(given.back(), "walkrel 1200 0");
}

TEST_F(Recorder, MakesAReportThatAnybodyCanOpen) {
  PerformanceReport report(engine, clock, folder.Path(), folder / "downloads",
                           {[&]() -> GamePerformanceRecorder& { return recorder; }, [] { return "game/<1>"; },
                            [] { return ProfileData::Place{-5, 2000}; }});
  EXPECT_FALSE(report.Ready());
  report.Start();
  // Frame 0 sets the start, leaving 38 × 25 + 120 = 1070 ms for 39 frames. That is about 36.4 a
  // second, which the page shows with a decimal comma. The 3,000,000 ns of work are the 3 ms
  // beside "Game.Work".
  for (int i = 0; i < 40; ++i) Frame(i == 20 ? 120 : 25, 3'000'000);
  report.Mark("note", "<b>here</b>");
  Await(report.Stop());
  EXPECT_FALSE(GamePerformance::IsRecording());
  ASSERT_TRUE(report.Ready()) << report.Status();
  // Characters that do not suit a file name become underscores, so "game/<1>" turns into
  // "game__1_". The page itself keeps the original text, escaped for HTML.
  EXPECT_THAT(report.RecentRuns(5), ElementsAre(HasSubstr(" · game__1_ · ")));

  const std::string status = report.Export();
  // The status ends with the path of the page, so the text from its first slash on is that path.
  const std::string page = folder.ReadText(FilePath(status.substr(status.find('/'))));
  // The place is rounded down to multiples of 1024: -5 gives -1024 and 2000 gives 1024.
  EXPECT_THAT(page, AllOf(HasSubstr("game/&lt;1&gt;"), HasSubstr("&lt;b&gt;here&lt;/b&gt;"), HasSubstr("Game.Work 3"),
                          HasSubstr("-1024 1024"), HasSubstr("<b>36,")));

  // A recording that ends by itself is reported as well.
  StepUntil([&] { return recorder.Writer()->Finished(); });
  report.Start();
  Frame();
  // Stops the recording behind the report's back; the update that follows has to notice this and
  // make the report.
  GamePerformance::Stop();
  report.Update();
  StepUntil([&] { return report.RecentRuns(5).size() == 2; });
}

}  // namespace
}  // namespace orvessa
