// Measures the cost of loading the sample game's models and land, when their files are on the device.
#include <benchmark/benchmark.h>
#include <lz4.h>

#include <thread>

#include "../support/import_watch.h"
#include "engine/engine.h"
#include "host/content_host.h"
#include "import/pacing/texture_upload_scheduler.h"
#include "import/pacing/world_import_budget.h"
#include "import/texture_bank/texture_bank_lz4.h"
#include "models/templates/avatar_template_resources.h"
#include "protocol/deployment.h"
#include "runtime/resources.h"
#include "sandbox/sandbox_content.h"
#include "support/await.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

using support::Await;

// Loads runs every second load step by step, so 14 runs give 7 whole-frame loads and 7 stepped
// ones, and each median is the true middle value.
constexpr int Runs = 14;

// Measures the longest stretch of each load, which is everything that one frame does for it. Every second load runs its
// steps one by one: a stretch is then at most one step of each budget, with everything that follows from them.
class Loads {
 public:
  // Starts a load and drives it to its end. The call to begin is itself a stretch, because a load
  // may already do work on this thread before it first waits; after that each turn of the loop is
  // one frame and one stretch. Returns what the load produced.
  template <class F>
  auto Measure(F begin) {
    // The shorter list gets the next result. At 0 and 0 the first load runs by frames, at 1 and 0
    // the second runs by steps, at 1 and 1 it is frames again. The same assignment sets the shared
    // switch, so it must come before begin.
    const bool stepByStep = LoadingSituation::Now().stepByStep = frames.size() > steps.size();
    // A new watch for each load, made before the work begins: it notes the processor time that the
    // other threads have used so far, and WorkerMs counts from there.
    support::ImportWatch watch;
    decltype(begin()) work;
    watch.Stretch([&] { work = begin(); });
    while (!work.IsCompleted()) {
      // Leaves the workers time to proceed. The sleep lies outside the stretches, so it is not
      // counted as work of the main thread.
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
      watch.Stretch([] { support::RunFrames(); });
    }
    // The switch is shared state: left on, it would also slow down the engine steps and loads that
    // run between measurements.
    LoadingSituation::Now().stepByStep = false;
    (stepByStep ? steps : frames).push_back(watch.longestMs);
    // The totals come from whole-frame loads only, so Report divides them by the size of frames
    // and not by the number of all loads.
    if (!stepByStep) {
      workerMs += watch.WorkerMs();
      mainMs += watch.mainMs;
    }
    return Await(std::move(work));
  }

  // Needs at least two loads, since the second is the first that fills steps. Sorting puts the
  // median in the middle, index 3 of 7, and the worst load at the back.
  void Report(benchmark::State& state) {
    std::ranges::sort(frames);
    std::ranges::sort(steps);
    state.counters["worker ms"] = workerMs / double(frames.size());
    state.counters["main thread ms"] = mainMs / double(frames.size());
    state.counters["longest frame ms"] = frames[frames.size() / 2];
    state.counters["longest step ms"] = steps[steps.size() / 2];
    state.counters["longest step ms, worst load"] = steps.back();
  }

 private:
  double workerMs = 0, mainMs = 0;
  std::vector<double> frames, steps;  // the longest of each load; reported by their medians
};

// A running engine and a content host that has fetched the sample game from the sandbox's own
// server. The constructor returns only when the content is ready and throws the host's notice
// otherwise, so a benchmark never measures a game that is half there.
struct SampleGame {
  SampleGame() {
    // Network and delivery are set before Start, which begins to use them.
    contentHost.configuration.ConfigureNetwork(server.Network());
    contentHost.configuration.ConfigureGameDelivery(
        SandboxContent::Origin(), EquipmentReleaseKeyRotation::Deployed().current, Deployment::Current().versionCode);
    contentHost.Start();
    Await(contentHost.StartupEnded());
    if (!contentHost.GameContentReady()) throw InvalidOperationError(contentHost.GameContentNotice());
    // The importers read the content through host, so it is filled in only after the startup has
    // ended.
    host.content = contentHost.State().content;
  }

  // The order of the members matters: the content host is built from the engine and the folder,
  // and as members are destroyed in reverse, it goes before the folder, the server and the engine.
  Engine engine{{.graphics = Graphics::Offscreen}};
  const SandboxContent server;
  const support::TempFolder folder;
  ContentHost contentHost{engine, folder / "data"};
  HostState host;
};

// Importers with separate caches in `storage`.
struct Importers {
  // An aggregate whose members are initialised from top to bottom, each from those above it, so
  // they cannot be reordered. Two objects with the same storage find the same cached files.
  HostState& host;
  const FilePath storage;
  HostSettings settings{};
  ContentJobs jobs{host};
  BankGeometry bank{host, jobs, storage};
  GeometryImport geometry{host, jobs, bank, settings, storage};
  ModelFiles models{host, jobs, bank, geometry, settings};
};

// With `warm` the curves are cached, and a twin keeps the textures that can be shared.
void LoadModel(benchmark::State& state, const char* prefix, bool warm) {
  SampleGame game;
  const std::vector<std::string> ids = game.host.content.models.jobs.IDs();
  const std::string id = *std::ranges::find_if(ids, [&](const std::string& one) { return one.starts_with(prefix); });
  Importers first{game.host, game.folder / "0"};
  // This first load fills the caches in folder 0, which the warm runs then read.
  const Ref<SceneObject> twin = Await(first.models.LoadNetworkAvatar(id, {}));
  // Without the twin, a cold run finds no loaded avatar whose textures it could share.
  if (!warm) AvatarTemplateResources::Retire(twin);
  Loads loads;
  int run = 0;
  for (auto _ : state) {
    // These steps lie outside Measure and so appear in none of the counters. The benchmark's own
    // time column does include them, as well as the making and retiring of each avatar.
    for (int i = 0; i < 10; ++i) game.engine.Step();
    // Cold runs use the folders 1, 2, 3 and so on, each still empty; warm runs return to folder 0.
    Importers importers{game.host, game.folder / std::to_string(warm ? 0 : ++run)};
    // Each avatar is retired before the next run, so the loads do not pile up and only the twin
    // remains to share from.
    AvatarTemplateResources::Retire(loads.Measure([&] { return importers.models.LoadNetworkAvatar(id, {}); }));
  }
  loads.Report(state);
  state.SetLabel(id);
}
BENCHMARK_CAPTURE(LoadModel, BodyCold, "character-melf", false)->Unit(benchmark::kMillisecond)->Iterations(Runs);
BENCHMARK_CAPTURE(LoadModel, BodyWarm, "character-melf", true)->Unit(benchmark::kMillisecond)->Iterations(Runs);
BENCHMARK_CAPTURE(LoadModel, ArmorCold, "armor-", false)->Unit(benchmark::kMillisecond)->Iterations(Runs);
BENCHMARK_CAPTURE(LoadModel, ArmorWarm, "armor-", true)->Unit(benchmark::kMillisecond)->Iterations(Runs);
BENCHMARK_CAPTURE(LoadModel, CreatureWarm, "npc-60001", true)->Unit(benchmark::kMillisecond)->Iterations(Runs);

// Unlike the cold case of LoadModel, both cases keep the same importers and storage for all runs.
// They differ only in whether a loaded twin of the chunk stays alive.
void LoadTheLargestChunk(benchmark::State& state, bool warm) {
  SampleGame game;
  Importers importers{game.host, game.folder / "0"};
  const RoleContent& world = game.host.content.regions;
  const std::shared_ptr<Job> job = world.jobs.Find("world-22-22");
  Await(importers.jobs.BindJob(world.session, job));
  // Files other than .glb count as 0 bytes, so a larger file of another kind cannot win: a .bin of
  // 9 MB loses to a .glb of 2 MB.
  const Output file =
      std::ranges::max(job->outputs, {}, [](const Output& one) { return one.path.ends_with(".glb") ? one.bytes : 0; });
  const auto load = [&](SceneObject& anchor) {
    return importers.geometry.LoadGeometry(world.session, job, file, anchor);
  };
  Owned<SceneObject> twinAnchor(SceneObject::Create("twin"));
  // Loaded in both cases, so the first measured run does not pay for what the importers do only
  // once.
  LoadedImport twin = Await(load(*twinAnchor));
  if (!warm) {
    // The anchor and the import each hold a part of the twin, so a cold run has to let go of both.
    twinAnchor = {};
    twin.reset();
  }
  Loads loads;
  for (auto _ : state) {
    for (int i = 0; i < 10; ++i) game.engine.Step();
    // Each run gets its own anchor, made before and destroyed after the measured part.
    SceneObject& anchor = SceneObject::Create("chunk");
    const LoadedImport chunk = loads.Measure([&] { return load(anchor); });
    Destroy(anchor);
  }
  loads.Report(state);
  state.SetLabel(Concat(file.bytes, " bytes"));
}
BENCHMARK_CAPTURE(LoadTheLargestChunk, Cold, false)->Unit(benchmark::kMillisecond)->Iterations(Runs);
BENCHMARK_CAPTURE(LoadTheLargestChunk, Warm, true)->Unit(benchmark::kMillisecond)->Iterations(Runs);

void UploadATextureOf2048(benchmark::State& state) {
  const Engine engine({.graphics = Graphics::Offscreen});
  Loads loads;
  for (auto _ : state) {
    // Four bytes for each pixel, 16,777,216 in all. The upload takes the buffer over, so each run
    // rents a new one.
    PooledBuffer pixels = RentBuffer(2048 * 2048 * 4);
    // Writing every byte here also makes the system provide the memory before the measurement
    // starts.
    std::fill_n(pixels.data(), pixels.size(), Byte{7});
    loads.Measure([&] {
      return TextureUploadScheduler::Upload({.width = 2048, .height = 2048}, std::move(pixels), nullptr, {});
    });
  }
  loads.Report(state);
}
BENCHMARK(UploadATextureOf2048)->Unit(benchmark::kMillisecond)->Iterations(Runs);

// Measures the part of that upload which cannot be divided, and is therefore done on a worker.
void AllocateATextureOf2048(benchmark::State& state) {
  Engine engine({.graphics = Graphics::Offscreen});
  // Keeps every texture until the loop is over, so that releasing them is not timed. Declared
  // after the engine, they are destroyed before it.
  std::vector<Owned<Texture>> textures;
  for (auto _ : state) textures.push_back(Texture::Create({.width = 2048, .height = 2048}));
}
BENCHMARK(AllocateATextureOf2048)->Unit(benchmark::kMillisecond)->Iterations(Runs);

void UnpackLz4(benchmark::State& state, bool withLibrary) {
  Bytes plain = ReadResource("SampleWorld/character", "glb").value();
  // Sized for the worst case first, then cut to the bytes that Compress really wrote, because the
  // decoders take the block's size as the length of their input.
  Bytes block(TextureBankLz4::Bound(plain.size()));
  block.resize(TextureBankLz4::Compress(plain, block));
  for (auto _ : state) {
    // Both decoders unpack the same block over the original bytes, so the target already has
    // exactly the right size.
    if (withLibrary)
      LZ4_decompress_safe(reinterpret_cast<const char*>(block.data()), reinterpret_cast<char*>(plain.data()),
                          int(block.size()), int(plain.size()));
    else
      TextureBankLz4::Decompress(block, plain);
    benchmark::ClobberMemory();
  }
  // Counts unpacked bytes, so the speed does not depend on how well the block was compressed.
  state.SetBytesProcessed(state.iterations() * std::ssize(plain));
}
BENCHMARK_CAPTURE(UnpackLz4, Own, false);
BENCHMARK_CAPTURE(UnpackLz4, Liblz4, true);

}  // namespace
}  // namespace orvessa
