/*
 * Drives a recording from the main thread: each update closes the frame that began at the previous
 * update and opens the next one. The sampler gathers frames into windows, and windows, events and
 * telemetry go as records into the queue of a writer, which saves them on its own thread. The
 * optional start time of the current frame is the central state: while it is empty, no frame is
 * being measured and no samples are accepted. Pausing, stopping and changing the scenario all
 * flush the current window first, so a window never mixes two scenarios.
 */
#include "diagnostics/recorder/game_performance_recorder.h"

#include "content/delivery/bank_metadata_stats.h"
#include "diagnostics/recorder/session_header.h"
#include "diagnostics/reports/report_store.h"
#include "engine/engine.h"
#include "engine/scene/scene_object.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {
namespace {

constexpr std::string_view Baseline = "baseline", Folder = "performance";
constexpr std::size_t IdDigits = 32;
constexpr double FirstTelemetry = 1;

// Holds references, so that each pass over the table in OnUpdate reads the current values of the
// counters.
constexpr struct {
  std::string_view name;
  const BankMetadataStats::Counter& value;
} BankFigures[] = {{"Bank.TextureResolves", BankMetadataStats::textureResolves},
                   {"Bank.TextureMemoHits", BankMetadataStats::textureMemoHits},
                   {"Bank.TexturePackageReads", BankMetadataStats::texturePackageReads},
                   {"Bank.TexturePackageBytes", BankMetadataStats::texturePackageBytes},
                   {"Bank.AudioResolves", BankMetadataStats::audioResolves},
                   {"Bank.AudioMemoHits", BankMetadataStats::audioMemoHits},
                   {"Bank.AudioPackageReads", BankMetadataStats::audioPackageReads},
                   {"Bank.AudioPackageBytes", BankMetadataStats::audioPackageBytes},
                   {"Bank.AudioTrackVerifies", BankMetadataStats::audioTrackVerifies},
                   {"Bank.JobDescriptorReads", BankMetadataStats::jobDescriptorReads},
                   {"Bank.JobDescriptorBytes", BankMetadataStats::jobDescriptorBytes},
                   {"Bank.JobDescriptorRereads", BankMetadataStats::jobDescriptorRereads},
                   {"Bank.JobDescriptorRereadBytes", BankMetadataStats::jobDescriptorRereadBytes}};

}  // namespace

// The telemetry callback looks up the writer when it is called, not here, where there is none yet.
// It must therefore deliver records only after StartRecording has created one.
GamePerformanceRecorder::GamePerformanceRecorder(Engine& engine, Clock& clock, FilePath folder)
    : frames(engine),
      engine(engine),
      clock(clock),
      folder(std::move(folder)),
      phases(engine.timings),
      telemetry(engine, [this](auto record) { writer->Enqueue(std::move(record)); }),
      route(engine),
      status(L::T("Готово к записи")),
      scenario(Baseline) {}

GamePerformanceRecorder* GamePerformanceRecorder::Ensure(SceneObject& owner, Engine& engine, Clock& clock,
                                                         const FilePath& dataFolder) {
  if (!GamePerformance::Available()) return nullptr;
  if (auto* present = owner.Find<GamePerformanceRecorder>()) return present;
  return &owner.Add<GamePerformanceRecorder>(engine, clock, dataFolder / Folder);
}

// StopRecording does nothing for a recorder that is not the owner, so this must come before any
// recording.
void GamePerformanceRecorder::OnCreate() { GamePerformance::SetOwner(this); }

void GamePerformanceRecorder::OnDisable() { StopRecording("disabled"); }

// The recording is stopped while this is still the owner, and resetting the writer then lets it
// save what is queued. The owner is cleared only if it is still this one, so that a recorder
// registered later keeps its place.
void GamePerformanceRecorder::OnDestroy() {
  StopRecording("destroyed");
  writer.reset();
  if (GamePerformance::Owner() == this) GamePerformance::SetOwner(nullptr);
}

// The control characters are looked for after the cut, so one beyond the limit does not reject the
// text. A scenario of blanks becomes "baseline".
std::string GamePerformanceRecorder::CleanLabel(std::string_view value, int limit, std::string_view otherwise) {
  const std::string_view label = Cut16(Trim(value), limit);
  const bool isUsable = !label.empty() && std::ranges::none_of(CodePoints(label), IsControl);
  return std::string(isUsable ? label : otherwise);
}

double GamePerformanceRecorder::ElapsedSeconds() const { return GamePerformance::IsRecording() ? Elapsed() : NAN; }

// The first star stands for the time in the file name, the second for the part suffix that files
// after the first one carry.
std::string GamePerformanceRecorder::SessionFile() const {
  return runId.empty() ? "" : (folder / Concat("session-*-", runId, "*.jsonl")).string();
}

bool GamePerformanceRecorder::IsLossy() const {
  return writer->Dropped() > 0 || frames.TotalLosses().Any() || frames.TotalImportsDropped() > 0 ||
         GamePerformance::Lost().rejectedNames > 0;
}

// The writer's error and the losses count only once its thread has finished; until then the
// recorder's own text is shown. An error takes precedence over losses.
std::string GamePerformanceRecorder::RecordingStatus() const {
  if (GamePerformance::IsRecording() || !writer || !writer->Finished()) return status;
  if (const std::string error = writer->Error(); !error.empty()) return error;
  return IsLossy() ? L::T("Профиль сохранён с потерями; замер неполный") : L::T("Профиль сохранён");
}

// The previous writer must have finished, since replacing it earlier would make the main thread
// wait for its file. The new one is created before GamePerformance and the route begin, because
// their records go straight to it. No frame is measured yet: the first OnUpdate sets the boundary
// and enables the load diagnostics.
void GamePerformanceRecorder::StartRecording(std::string_view wanted) {
  if (!GamePerformance::Available()) return;
  if (GamePerformance::IsRecording()) return ChangeScenario(wanted);
  if (writer && !writer->Finished()) {
    status = L::T("Сохраняем предыдущий профиль…");
    return;
  }
  scenario = CleanLabel(wanted, LongestLabel, Baseline);
  pendingScenario.reset();
  runId = RandomIdentifier(IdDigits);
  ++generation;
  started = clock.Now();
  boundary.reset();
  overheadMs = excludedMs = 0;
  excludedFrames = 0;
  nextTelemetry = FirstTelemetry;
  frames.Begin(Nanoseconds());
  telemetry.Begin();

  const UtcTicks utc = clock.Utc();
  const std::string file = Concat("session-", FormatTime(utc, "yyyyMMdd-HHmmss-fff", Zone::Utc), '-', runId, ".jsonl");
  writer = std::make_unique<GamePerformanceWriter>(
      GamePerformanceWriter::Run{folder, file, SessionHeader(engine, utc, scenario, contentIdentity), runId});
  GamePerformance::Begin();
  phases.Install();
  route.Begin({runId, [this] { return Elapsed(); },
               [this](std::string_view ofPose) {
                 return CleanLabel(ofPose.empty() ? contentIdentity : ofPose, LongestIdentity, "");
               },
               [this](auto record) { return writer->Enqueue(std::move(record)); }});
  AssetLoadDiagnostics::Disable();
  ImportLoadDiagnostics::Disable();
  status = L::F("Запись профиля: {0}", scenario);
  LogInfo("[GamePerformance] Recording started: ", file);
}

// A frame that began at 12.000 s and ends at 12.016 s is recorded with 16 ms. The finished frame
// is recorded first, then a limit or a new scenario is applied, and only then does the next frame
// begin.
void GamePerformanceRecorder::OnUpdate() {
  if (!GamePerformance::IsRecording()) return;
  // The writer ends by itself after an error or at the size limit of the run.
  if (writer->Finished()) return StopRecording("writer_finished");
  const std::int64_t began = Nanoseconds();
  const double now = Elapsed();
  if (IsSuspended()) {
    boundary.reset();
    GamePerformance::ResetFrame();
  } else if (boundary) {
    for (const auto& [name, value] : BankFigures) GamePerformance::Counter(name, value);
    // The overhead passed here was measured in the previous update, which lies within the frame
    // that is now ending.
    frames.RecordFrame(now, (now - *boundary) * 1000, overheadMs);
    if (frames.WindowIsOver(now)) FlushWindow(now);
  }
  if (now >= MaximumSeconds) {
    // The frame up to now is already recorded. With the boundary still set, StopRecording would
    // also count it as an excluded partial frame.
    boundary.reset();
    return StopRecording("duration_limit");
  }
  if (IsSuspended()) return;

  ApplyScenario(now);
  // Without a recorded frame before, the counts since the last one belong to no frame.
  if (!boundary) WorldSurfaceChunk::FlushPerformanceCounters();
  // Uses the time read at the start of the update, so that frames join without a gap and the
  // recorder's own work counts towards the new frame.
  boundary = now;
  GamePerformance::ResetFrame();
  GamePerformance::AcceptSamples(true);
  AssetLoadDiagnostics::Enable();
  ImportLoadDiagnostics::Enable();
  telemetry.Poll(now);
  if (now >= nextTelemetry) {
    telemetry.Capture(now);
    // Counts from now, not from the planned time, so that a long pause is followed by one capture
    // and not by a series of them.
    nextTelemetry = now + TelemetrySeconds;
  }
  route.Tick();
  overheadMs = double(Nanoseconds() - began) * GamePerformance::TickMilliseconds;
}

// Compares with the pending scenario if there is one, so a repeated request adds no second event,
// and a different one replaces the first before it was applied. Outside a recording the change is
// immediate.
void GamePerformanceRecorder::ChangeScenario(std::string_view value) {
  std::string next = CleanLabel(value, LongestLabel, Baseline);
  if (next == pendingScenario.value_or(scenario)) return;
  if (!GamePerformance::IsRecording()) {
    scenario = std::move(next);
    return;
  }
  auto event = MakeEvent("scenario_requested", "apply_at_next_frame_boundary");
  event->scenario = next;
  writer->Enqueue(std::move(event));
  pendingScenario = std::move(next);
}

// Called at the end of a frame, which still belongs to the old scenario.
void GamePerformanceRecorder::ApplyScenario(double now) {
  if (!pendingScenario) return;
  telemetry.CancelPss("cancelled_scenario");
  // FlushWindow labels the window with the current scenario, so it has to run before the new name
  // is taken over.
  FlushWindow(now);
  scenario = *std::exchange(pendingScenario, std::nullopt);
  Announce("scenario", "completed_frame_boundary");
  status = L::F("Запись профиля: {0}", scenario);
}

// Kept between recordings, so a value set beforehand goes into the header of the next one. Text
// that CleanLabel rejects clears the identity.
void GamePerformanceRecorder::SetContentIdentity(std::string_view value) {
  std::string identity = CleanLabel(value, LongestIdentity, "");
  if (identity == contentIdentity) return;
  contentIdentity = std::move(identity);
  if (GamePerformance::IsRecording()) Announce("content");
}

// Needs a writer, whose count of lost records is noted as it stands now. Callers overwrite single
// fields, such as the scenario of a request.
std::unique_ptr<GamePerformanceRecorder::Event> GamePerformanceRecorder::MakeEvent(
    std::string_view type, std::optional<std::string> reason) const {
  auto event = std::make_unique<Event>();
  event->type = type;
  event->reason = std::move(reason);
  event->elapsed = Elapsed();
  event->scenario = scenario;
  event->contentIdentity = contentIdentity;
  event->dropped = writer->Dropped();
  return event;
}

// The writer's figures are taken before the window is queued, so they do not include the window
// itself.
void GamePerformanceRecorder::FlushWindow(double now) {
  std::unique_ptr<GamePerformanceWriter::Window> window = frames.TakeWindow(now);
  if (!window) return;
  window->scenario = scenario;
  window->queued = writer->Queued();
  window->dropped = writer->Dropped();
  window->bytes = writer->BytesWritten();
  writer->Enqueue(std::move(window));
}

void GamePerformanceRecorder::OnPause(bool paused) { Suspend(paused, isFocused); }
void GamePerformanceRecorder::OnFocus(bool focused) { Suspend(isPaused, focused); }

// Pause and loss of focus often overlap, so only a change of the combined state counts. If focus
// is lost and the pause follows, the second call does nothing, and recording resumes only when
// both have ended. The partial frame is excluded before ResetBoundary clears its start time.
void GamePerformanceRecorder::Suspend(bool paused, bool focused) {
  const bool before = IsSuspended();
  isPaused = paused;
  isFocused = focused;
  if (!GamePerformance::IsRecording() || IsSuspended() == before) return;
  if (IsSuspended()) {
    telemetry.CancelPss("cancelled_pause");
    ExcludePartial("pause");
    frames.FreezeAssetStages();
    FlushWindow(Elapsed());
    Announce("pause", "application_background_or_unfocused");
  } else {
    Announce("resume");
  }
  ResetBoundary();
}

// An unfinished frame would look too short, so it gets an event instead of a row. One begun at
// 40.000 s and cut off at 40.012 s adds 12 ms to the excluded time, whose total goes into the last
// event.
void GamePerformanceRecorder::ExcludePartial(std::string_view reason) {
  if (!boundary) return;
  const double ms = std::max(0.0, Elapsed() - *boundary) * 1000;
  ++excludedFrames;
  excludedMs += ms;
  auto event = MakeEvent("partial_frame_excluded", std::string(reason));
  event->excludedPartialFrames = 1;
  event->excludedPartialMs = ms;
  writer->Enqueue(std::move(event));
}

// Samples are refused until the next OnUpdate sets a boundary. The overhead is cleared because it
// belonged to the abandoned frame.
void GamePerformanceRecorder::ResetBoundary() {
  AssetLoadDiagnostics::Disable();
  ImportLoadDiagnostics::Disable();
  boundary.reset();
  GamePerformance::AcceptSamples(false);
  GamePerformance::ResetFrame();
  overheadMs = 0;
  frames.Continue(Elapsed());
}

// A second call returns at once, so OnDisable and OnDestroy can both stop the recording.
// Everything that queues a record comes before Complete, which closes the queue. The file is not
// saved yet when this returns; RecordingStatus follows the writer from here.
void GamePerformanceRecorder::StopRecording(std::string_view reason) {
  if (!GamePerformance::IsRecording() || GamePerformance::Owner() != this) return;
  const double now = Elapsed();
  if (pendingScenario) {
    auto event = MakeEvent("scenario_not_applied", "stop_before_next_frame");
    event->scenario = std::exchange(pendingScenario, std::nullopt);
    writer->Enqueue(std::move(event));
  }
  StopBenchmarkRecording(reason);
  telemetry.CancelPss("cancelled_stop");
  ExcludePartial("stop");
  frames.FreezeAssetStages();
  FlushWindow(now);
  ImportLoadDiagnostics::Disable();
  GamePerformance::End();
  phases.Uninstall();

  auto last = MakeEvent(Event::Stop, std::string(reason));
  last->elapsed = now;
  // Read after the last FlushWindow, so that the loss of that window counts too.
  last->incomplete = IsLossy();
  last->excludedPartialFrames = excludedFrames;
  last->excludedPartialMs = excludedMs;
  last->losses = frames.TotalLosses();
  last->importsDropped = frames.TotalImportsDropped();
  writer->Complete(std::move(last));
  boundary.reset();
  status = L::T("Сохраняем профиль…");
  LogInfo("[GamePerformance] Recording stopped: ", reason);
}

void GamePerformanceRecorder::StartBenchmarkCapture() {
  if (GamePerformance::IsRecording()) route.Start();
}

void GamePerformanceRecorder::StopBenchmarkRecording(std::string_view reason) {
  route.Stop(CleanLabel(reason, LongestLabel, "manual"));
}

void GamePerformanceRecorder::MarkBenchmark(std::string_view marker) {
  if (GamePerformance::IsRecording() && !IsSuspended()) route.Mark(marker);
}

// The tests run from left to right, so the writer is used only during a recording. A refused
// record is destroyed here, without being counted as dropped.
bool GamePerformanceRecorder::TryEnqueueDiagnostic(std::unique_ptr<GamePerformanceWriter::Record> record) {
  return record && GamePerformance::OnMainThread() && GamePerformance::IsRecording() && AcceptsSamples() &&
         !IsSuspended() && writer->Enqueue(std::move(record));
}

}  // namespace orvessa
