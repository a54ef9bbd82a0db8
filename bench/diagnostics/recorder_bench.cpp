// Measures the cost of the measurements per frame. While nothing is recorded, the limit is 0.02 ms.
#include <benchmark/benchmark.h>

#include "diagnostics/sandbox/performance_tools.h"
#include "measure/asset_load_diagnostics.h"
#include "runtime/log.h"
#include "support/temp_folder.h"
#include "world/camera/game_camera.h"
#include "world/camera/world_view.h"
#include "world/world_features.h"

namespace orvessa {
namespace {

// Twice as many as in a frame on the populated square.
constexpr int Scopes = 600, Counters = 240, Stages = 20;

void MeasureAFrame() {
  static const auto handle = GamePerformance::Handle("Bench.Handle");
  for (int i = 0; i < Scopes / 2; ++i) {
    const auto byName = GamePerformance::Measure("Bench.Name");
    const auto byHandle = GamePerformance::Measure(handle);
  }
  for (int i = 0; i < Counters; ++i) GamePerformance::Counter("Bench.Counter", i);
  for (int i = 0; i < Stages; ++i) auto stage = AssetLoadDiagnostics::Measure(AssetLoadStage::GlbRead);
}

// The calls of a frame, the recorder's own part, and the tools as the interface's pass calls them.
void Frame(benchmark::State& state, bool records) {
  LogToStandardError(false);
  const support::TempFolder folder;
  Engine engine({.graphics = Graphics::None});
  WorldFeatures scenery(engine);
  UiState ui;
  InterfaceDocument document(engine, ui);
  WorldView view(engine, ui, document.pointerGate);
  PerformanceTools tools(
      engine, Clock::System(), document, scenery.environment, view.Orbit(), {folder.Path(), {}},
      {[] { return BenchmarkPose(); }, [] { return std::string(); }, [] { return std::string(); }, {}});
  GamePerformanceRecorder& recorder = tools.Recorder();
  if (records) recorder.StartRecording("bench");
  for (auto _ : state) {
    recorder.OnUpdate();
    MeasureAFrame();
    view.Orbit().Placed.Raise();
    tools.Update(true, true);
  }
}
BENCHMARK_CAPTURE(Frame, nothing_records, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Frame, recording, true)->Unit(benchmark::kMicrosecond)->Iterations(2000);

}  // namespace
}  // namespace orvessa
