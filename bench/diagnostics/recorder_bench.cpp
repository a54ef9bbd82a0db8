// What measuring costs a frame. The limit is 0.02 ms while nothing records.
#include <benchmark/benchmark.h>

#include "diagnostics/recorder/game_performance_recorder.h"
#include "engine/engine.h"
#include "engine/scene/scene_object.h"
#include "measure/asset_load_diagnostics.h"
#include "runtime/log.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

// More than a frame on a crowded square has: 64 bodies with six scopes each, and 64 names.
constexpr int Scopes = 600, Counters = 200, Stages = 20;

void MeasureAFrame() {
  static const auto handle = GamePerformance::Handle("Bench.Handle");
  for (int i = 0; i < Scopes / 2; ++i) {
    const auto byName = GamePerformance::Measure("Bench.Name");
    const auto byHandle = GamePerformance::Measure(handle);
  }
  for (int i = 0; i < Counters; ++i) GamePerformance::Counter("Bench.Counter", i);
  for (int i = 0; i < Stages; ++i) auto stage = AssetLoadDiagnostics::Measure(AssetLoadStage::GlbRead);
}

void Frame(benchmark::State& state, bool records) {
  LogToStandardError(false);
  const support::TempFolder folder;
  Engine engine({.graphics = Graphics::None});
  GamePerformance::Unlock();
  const Owned<SceneObject> object(SceneObject::Create("recorder"));
  auto& recorder = *GamePerformanceRecorder::Ensure(*object, engine, Clock::System(), folder.Path());
  if (records) recorder.StartRecording("bench");
  for (auto _ : state) {
    recorder.OnUpdate();
    MeasureAFrame();
  }
}
BENCHMARK_CAPTURE(Frame, nothing_records, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Frame, recording, true)->Unit(benchmark::kMicrosecond)->Iterations(2000);

}  // namespace
}  // namespace orvessa
