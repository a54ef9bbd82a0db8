// Measures the cost of an import for the workers and the main thread, and the cost of a crowd of imported characters
// per frame.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <map>
#include <thread>

#include "../support/import_watch.h"
#include "engine/animation/clip_player.h"
#include "engine/engine.h"
#include "engine/gltf/import.h"
#include "engine/render/drawing.h"
#include "engine/render/renderer.h"
#include "engine/resources.h"
#include "runtime/resources.h"
#include "support/await.h"
#include "support/engine/glb_file.h"

namespace engine {
namespace {

constexpr const char* Character = "SampleWorld/character";

// Turns a failed load into an exception with the import's own message. The task keeps a bare
// pointer, so the import must outlive it.
Task<Ref<SceneObject>> LoadAndPlace(gltf::Import* import, SharedBytes file) {
  if (!co_await import->Load(std::move(file), "model")) throw DataError(import->Problem());
  co_return co_await import->Instantiate();
}

// Plays the main thread's part: it starts an import, then runs frames until the task completes.
// Time on the workers, time on the main thread and the longest single stretch are kept apart,
// because a long stretch delays a frame even when the total is small.
void MeasureImport(benchmark::State& state, const SharedBytes& file) {
  Engine engine({.graphics = Graphics::Offscreen});
  // Shared by all imports of the run, while each iteration gets a new import and a new watch.
  const auto agent = std::make_shared<gltf::FrameBudgetAgent>();
  double workerMs = 0, mainMs = 0;
  std::vector<double> longest;
  for (auto _ : state) {
    gltf::Import import(agent);
    support::ImportWatch watch;
    Task<Ref<SceneObject>> work;
    watch.Stretch([&] { work = LoadAndPlace(&import, file); });
    while (!work.IsCompleted()) {
      // Leaves the workers time between frames. The sleep lies outside the stretches, so it adds
      // to the real time but not to the main thread's figure.
      std::this_thread::sleep_for(std::chrono::microseconds(500));
      watch.Stretch([] { support::RunFrames(); });
    }
    workerMs += watch.WorkerMs();
    mainMs += watch.mainMs;
    longest.push_back(watch.longestMs);
    // Destroying the character and the frame after it are not part of the import, so the clock
    // stands still for them.
    state.PauseTiming();
    Destroy(work.Wait());
    engine.Step();
    state.ResumeTiming();
  }
  state.counters["worker ms"] = {workerMs, benchmark::Counter::kAvgIterations};
  state.counters["main thread ms"] = {mainMs, benchmark::Counter::kAvgIterations};
  // Sorting puts the median in the middle and the worst at the end. With an even number of runs
  // the upper of the two middle values is taken: index 2 of 4.
  std::ranges::sort(longest);
  state.counters["longest stretch ms, median"] = longest[longest.size() / 2];
  state.counters["longest stretch ms, worst"] = longest.back();
}

void ImportTheSampleCharacter(benchmark::State& state) {
  MeasureImport(state, Share(ReadResource(Character, "glb").value()));
}
BENCHMARK(ImportTheSampleCharacter)->Unit(benchmark::kMillisecond)->UseRealTime();

// The file is packed before the timed loop begins, so only its import is measured.
void ImportALargeMesh(benchmark::State& state) { MeasureImport(state, gltf::GlbFile::LargeFlag(state.range()).Pack()); }
BENCHMARK(ImportALargeMesh)
    ->ArgName("vertices")
    ->Arg(60'000)
    ->Arg(300'000)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

void ImportALargePicture(benchmark::State& state) {
  const int side = static_cast<int>(state.range());
  // Four bytes per pixel: a side of 1024 gives 4,194,304 bytes.
  Bitmap picture{side, side, Bytes(std::size_t{4} * side * side)};
  // Fills the picture with a changing pattern instead of one flat colour. Byte keeps the low eight
  // bits: i = 3000 gives 549, stored as 37.
  for (std::size_t i = 0; i < picture.pixels.size(); ++i) picture.pixels[i] = Byte(i * i >> 14);
  MeasureImport(state, gltf::GlbFile::Flag().WithPicture(picture).Pack());
}
BENCHMARK(ImportALargePicture)->ArgName("side")->Arg(1024)->Arg(2048)->Unit(benchmark::kMillisecond)->UseRealTime();

// A software renderer moves vertices on the main thread, within "Drawing", and fills pixels within "Showing". The
// other steps are what remains for the processor beside a GPU.
void ImportedCrowdOfAHundred(benchmark::State& state) {
  Engine engine({.graphics = Graphics::Offscreen});
  SceneObject& eye = SceneObject::Create("camera");
  eye.SetLocal({{0, 14, -20}, Turn({35, 0, 0})});
  eye.Add<Camera>();
  const Ref<SceneObject> model = support::Await(engine.resources.Model(Character));
  constexpr std::array Clips{"wait", "walk", "run", "attack"};
  for (int i = 0; i < 100; ++i) {
    SceneObject& body = model->Clone();
    // A grid of ten by ten, 2 m apart, centred on the origin: both x and z run from -9 to 9.
    body.SetPosition({i % 10 * 2 - 9, 0, i / 10 * 2 - 9});
    body.SetActive(true);
    auto& player = *body.Find<ClipPlayer>();
    // The four clips take turns, so 25 bodies play each one.
    player.first = Clips[i % Clips.size()];
    // Staggers the start so that bodies with the same clip are not in the same pose: body 5 begins
    // "walk" at 0.05.
    player.State(player.first)->time = float(i) / 100;
  }
  for (int i = 0; i < 3; ++i) engine.Step(0.02);
  std::map<std::string, double> sums;
  for (auto _ : state) {
    engine.Step(0.02);
    for (const Counter& counter : engine.drawing.statistics.Counters()) {
      const std::string name(counter.name);
      if (name == "Skinned" || name == "Triangles") sums[name] += counter.value;
      if (counter.unit != "ms") continue;
      // Sums up every timed step except the two that the software renderer dominates.
      if (name != "Drawing" && name != "Showing") sums["before drawing ms"] += counter.value;
      // Steps under 0.01 ms in a frame are left out of their own counter to keep the list short,
      // but the sum above already includes them.
      if (counter.value >= 0.01) sums[name + " ms"] += counter.value;
    }
  }
  for (const auto& [name, sum] : sums) state.counters[name] = {sum, benchmark::Counter::kAvgIterations};
}
BENCHMARK(ImportedCrowdOfAHundred)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(20);

}  // namespace
}  // namespace engine
