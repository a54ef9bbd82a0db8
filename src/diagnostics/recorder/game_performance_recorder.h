#pragma once

#include "diagnostics/recorder/benchmark_route.h"
#include "diagnostics/recorder/device_telemetry.h"
#include "diagnostics/recorder/engine_phase_timing.h"
#include "diagnostics/recorder/frame_sampler.h"
#include "engine/scene/component.h"

namespace orvessa {

// Records the running client frame by frame to files of JSON lines. While it exists it is GamePerformance's owner,
// through which most of the program uses it. Main thread.
class GamePerformanceRecorder final : public Component, public PerformanceRecorder {
 public:
  // Runs first in the updates: a frame is measured from their beginning to that of the next frame's.
  static constexpr int Order = -100;
  static constexpr double TelemetrySeconds = 5, MaximumSeconds = 2100;
  static constexpr int LongestLabel = 64, LongestIdentity = 256;

  GamePerformanceRecorder(Engine& engine, Clock& clock, FilePath folder);

  // Returns null before GamePerformance::Unlock.
  static GamePerformanceRecorder* Ensure(SceneObject& owner, Engine& engine, Clock& clock, const FilePath& dataFolder);
  // Trims the text and limits its length. Returns `otherwise` for an empty text, and for one with a control character.
  static std::string CleanLabel(std::string_view value, int limit, std::string_view otherwise);

  std::string RecordingStatus() const override;
  std::string DirectoryPath() const override { return folder.string(); }
  // During a recording this only changes the scenario.
  void StartRecording(std::string_view scenario) override;
  void StopRecording(std::string_view reason) override;
  // Takes effect from the next frame on.
  void ChangeScenario(std::string_view scenario) override;
  void SetContentIdentity(std::string_view identity) override;

  bool BenchmarkCapturing() const override { return route.Capturing(); }
  std::string BenchmarkStatus() const override { return route.Status(); }
  void StartBenchmarkCapture() override;
  void StopBenchmarkRecording(std::string_view reason) override;
  void MarkBenchmark(std::string_view marker) override;
  void SetBenchmarkSource(std::function<BenchmarkPose()> source) { route.source = std::move(source); }

  // Returns false if no frames are being recorded at this moment, or if the record is lost.
  bool TryEnqueueDiagnostic(std::unique_ptr<GamePerformanceWriter::Record> record);
  bool AcceptsSamples() const { return boundary.has_value(); }
  int Generation() const { return generation; }  // number of the recording

  // Returns NaN outside a recording.
  double ElapsedSeconds() const;
  const std::string& RunId() const { return runId; }
  // Returns the name pattern of the run's files.
  std::string SessionFile() const;
  // Null before the first recording.
  const GamePerformanceWriter* Writer() const { return writer.get(); }

  FrameSampler frames;
  const LiveTelemetry& Telemetry() const { return telemetry.Live(); }

  void OnCreate() override;
  void OnUpdate() override;
  void OnPause(bool paused) override;
  void OnFocus(bool focused) override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  using Event = GamePerformanceWriter::Event;

  double Elapsed() const { return clock.Now() - started; }
  bool IsSuspended() const { return isPaused || !isFocused; }
  bool IsLossy() const;
  void Suspend(bool paused, bool focused);
  void ApplyScenario(double now);
  void FlushWindow(double now);
  void ExcludePartial(std::string_view reason);
  void ResetBoundary();
  std::unique_ptr<Event> MakeEvent(std::string_view type, std::optional<std::string> reason = {}) const;
  void Announce(std::string_view type, std::optional<std::string> reason = {}) {
    writer->Enqueue(MakeEvent(type, std::move(reason)));
  }

  Engine& engine;
  Clock& clock;
  const FilePath folder;
  EnginePhaseTiming phases;
  DeviceTelemetry telemetry;
  BenchmarkRoute route;
  std::unique_ptr<GamePerformanceWriter> writer;

  std::string status, runId, scenario, contentIdentity;
  std::optional<std::string> pendingScenario;
  int generation = 0;
  double started = 0, nextTelemetry = 0, overheadMs = 0;
  std::optional<double> boundary;  // start time of the frame that is being measured
  bool isPaused = false, isFocused = true;
  std::int64_t excludedFrames = 0;
  double excludedMs = 0;
};

}  // namespace orvessa
