/*
 * Opens the streamed world at a position and tears it down again. OpenNetworkWorld cancels the
 * opening before it; Open then resolves the region, reuses or loads it, publishes the first chunks
 * and waits for the neighbour packs, reporting through Opening. `opening` holds the source of the
 * current run, and a run that ends late compares its own source with it before it touches shared
 * state. UnloadRegion is the common teardown: before a fresh load, after a failed opening and on
 * close.
 */
#include "host/streaming/network_world.h"

#include "engine/device/device.h"
#include "engine/device/memory.h"
#include "import/animation/compact_animation_addon.h"
#include "import/pacing/world_import_budget.h"
#include "measure/game_performance.h"
#include "measure/lap_timer.h"
#include "measure/perf_flags.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "world/engine_position.h"
#include "world/packs/region_pack_world.h"

namespace orvessa {
namespace {

// Shares of the loading bar.
constexpr float Resolved = 0.04f, RegionRead = 0.1f, ForChunks = 0.5f;
constexpr float CameraTargetHeight = 0.8f;

}  // namespace

// State of one opening. It lives in the coroutine frame of OpenNetworkWorld, which awaits Open, so
// the raw pointer handed to Open and Publish stays valid until they finish.
struct NetworkWorld::Opening {
  Vec3 position;
  CancelToken token;
  WorldHost::PhaseSink progress;
  WorldHost::FractionSink completed;
  WorldHost::Surface surface;

  LapTimer timer{};
  bool reused = false;
  int neighbours = 0;

  void Say(const std::string& phase) const {
    if (progress) progress(phase);
  }
  // Also a cancellation point: the token is checked first, so a cancelled opening throws instead
  // of moving the bar.
  void Reach(float share) const {
    token.ThrowIfCancelled();
    if (completed) completed(share);
  }
};

Task<> NetworkWorld::OpenNetworkWorld(Vec3 position, CancelToken token, WorldHost::PhaseSink progress,
                                      WorldHost::FractionSink completed, WorldHost::Surface surface) {
  HostState& host = stream.host;
  CompactAnimationAddon::Flush();
  LoadingSituation::Now().lobby = false;
  // Thrown before the running opening is cancelled, so a refused call does not stop it.
  if (!host.metadataReady || host.modelLoading) throw InvalidOperationError(L::T("Ресурсы ещё загружаются"));
  token.ThrowIfCancelled();

  const HostOperation operation(host);
  const CancelSource source(token);
  // The new source is stored before the old run is cancelled. When that run unwinds, it finds a
  // source other than its own here and leaves the flags and the region alone.
  if (const auto before = std::exchange(opening, source)) before->Cancel();
  host.networkWorldPreparing = host.regionLoading = LoadingSituation::Now().loadingBurst = true;
  // networkWorldPreparing is not cleared here, so it stays set after a successful opening; the
  // failure path below and CloseNetworkWorld clear it.
  const AtExit ended([&] {
    if (opening != source) return;
    opening.reset();
    stream.phase = {};
    host.regionLoading = LoadingSituation::Now().loadingBurst = false;
    work.ChooseAtOnce();
  });
  // Copied here, because the next line moves `progress` into the run.
  stream.phase = progress;
  Opening run{position, source.Token(), std::move(progress), std::move(completed), surface};
  try {
    co_await Open(&run);
  } catch (const std::exception&) {
    // A superseded opening must not unload, because the loaded region may already belong to its
    // successor.
    if (opening == source) {
      host.networkWorldPreparing = false;
      UnloadRegion();
    }
    throw;
  }
}

Task<> NetworkWorld::Open(Opening* run) {
  const Vec3 position = run->position;
  run->Say(L::T("Выбор карты по позиции персонажа…"));
  const std::string job = co_await with.index.ResolveNetworkRegion(position, run->token);
  run->Reach(Resolved);
  run->timer.Lap("resolve");

  run->reused = TryReuse(job, position);
  if (!run->reused) UnloadRegion();
  with.neighbours.RecordNetworkStreamPosition(position);
  // Must be set before the pack neighbours are requested below, since PreloadPackNeighbours
  // returns 0 while it is false.
  stream.host.networkWorld = true;
  stream.host.selectedRegion = *stream.host.content.regions.jobs.IndexOf(job);
  if (!run->reused) run->Say(L::T("Чтение карты…"));
  const Task<> region = run->reused ? Task<>::Done() : with.loader.LoadRegion(job, run->token, run->progress);
  // Either all surrounding packs are built in parallel with the region, or those in view after it and the others during
  // the game.
  const bool later = PerfFlags::packNeighboursLater;
  Task<int> neighbours;
  if (!later)
    neighbours =
        with.packNeighbours.PreloadPackNeighbours(position, std::numeric_limits<double>::infinity(), run->token);
  co_await region;
  run->Reach(RegionRead);
  run->timer.Lap("region");

  stream.cameraTarget->SetPosition(position);
  co_await Publish(run);
  run->Say(L::T("Загрузка соседних областей…"));
  if (later)
    neighbours = with.packNeighbours.PreloadPackNeighbours(
        position, with.interest.NetworkViewRadius() * ServerUnitsInMetre, run->token);
  run->neighbours = co_await neighbours;
  run->Reach(1);
  run->timer.Lap("neighbourWait");

  // The old world leaves a fragmented heap, which would get worse with every change of region.
  if (const std::shared_ptr<Memory> memory = stream.engine.device.memory; memory && !run->reused)
    co_await RunOnWorker([memory] { memory->GiveBack(); }, run->token);
  run->token.ThrowIfCancelled();

  stream.main->desired = stream.main->streamer->Resident();
  run->Say(L::T("Область загружена"));
  LogTiming(*run);
  // Runs on the token of the pack neighbours, not on that of this opening, so it can go on after
  // the opening has ended, until AbandonPackNeighbours cancels it.
  if (later) with.packNeighbours.BuildNeighbours(position, "entry").Detach();
}

// Can change stream.main: if the job differs, it tries to promote the neighbour under the
// position. After a recorded failure nothing is reused, which leads to a fresh load.
bool NetworkWorld::TryReuse(const std::string& job, Vec3 position) {
  if (!stream.Streams() || failures.HasFailed()) return false;
  return stream.main->job == job || with.crossing.TryPromoteAdjacentNetworkWorld(position);
}

Task<> NetworkWorld::Publish(Opening* run) {
  const SharedRegion main = stream.main;
  if (!main->streamer) throw DataError(L::T("Для игрового мира требуется карта с потоковой загрузкой"));
  const auto progress = [run](int ready, int total) {
    // With 3 of 10 chunks ready the bar stands at 0.1 + 0.5 * 3 / 10 = 0.25. The float factor
    // comes first, so no integer division takes place; a total of 0 leaves the bar at 0.1.
    run->Reach(RegionRead + (total ? ForChunks * ready / total : 0));
  };
  if (main->pack) {
    co_await main->streamer->Update(main->pack->CellIDs(), run->token, progress);  // the cells are already built
  } else {
    const ChunkIds initial = co_await with.primary.InitialNetworkChunks(run->position, run->token);
    run->timer.Lap("initial");
    if (initial.empty() && run->surface == WorldHost::Surface::Required)
      throw InvalidOperationError(L::T("Для позиции персонажа нет геометрии в выбранной карте"));
    run->Say(Concat(L::T("Загрузка области рядом с персонажем: "), initial.size(), L::T(" частей…")));
    co_await with.primary.PublishInitialNetworkChunks(initial, run->token, progress);
  }
  run->token.ThrowIfCancelled();
  run->timer.Lap("publish");
}

void NetworkWorld::LogTiming(const Opening& run) const {
  const LoadedRegion& main = *stream.main;
  LogInfo("OVWorldTiming open region=", main.job, " reused=", run.reused, " pack=", bool(main.pack),
          " chunks=", main.ResidentCount(), " neighbours=", run.neighbours, run.timer.Describe());
  if (stream.engine.device.facts.isDevelopmentBuild) LogInfo(RegionPackWorld::MemorySummary());
}

void NetworkWorld::CloseNetworkWorld() {
  if (opening) CancelSource(*opening).Cancel();
  work.CancelFiles();
  UnloadRegion();
  with.neighbours.ForgetPlayer();
  stream.host.networkWorld = stream.host.networkWorldPreparing = false;
}

// Also works without a main region: the counter and the event are skipped, and the rest is still
// reset. The event is raised first, while stream.main is still set for its listeners.
void NetworkWorld::UnloadRegion() {
  const auto scope = GamePerformance::Measure("World.UnloadRegion");
  if (stream.main) {
    GamePerformance::Increment("world.region_unloads");
    with.unloading.Raise();
  }
  work.CancelRequests("UnloadRegion");
  with.packNeighbours.AbandonPackNeighbours();
  with.neighbours.RemoveAll();
  with.interest.ForgetView();
  failures.Forget();
  stream.coverage.reset();
  stream.cameraTarget = {};
  if (const SharedRegion main = std::exchange(stream.main, nullptr)) stream.CloseRegion(*main);
}

void NetworkWorld::FollowNetworkPlayer(Vec3 position) {
  with.neighbours.RecordNetworkStreamPosition(position);
  if (stream.cameraTarget) stream.cameraTarget->SetPosition(position + Vec3(0, CameraTargetHeight, 0));
}

}  // namespace orvessa
