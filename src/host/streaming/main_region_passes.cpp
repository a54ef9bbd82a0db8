/*
 * Loads the chunks of the main region, either through residency, one pass at a time, or directly
 * through the region's streamer. InitialNetworkChunks chooses and plans the first chunks, and
 * PublishInitialNetworkChunks loads them; RunPass and StreamRegion load later choices. Work that
 * goes through residency registers with StreamWork, waits for the residency gate and checks for
 * cancellation after the wait, because a newer request may have replaced it meanwhile.
 */
#include "host/streaming/main_region_passes.h"

#include "host/streaming/stream_status.h"
#include "measure/lap_timer.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "world/streaming/region_planner.h"

namespace orvessa {

// ---- The first chunks

Task<ChunkIds> MainRegionPasses::InitialNetworkChunks(Vec3 position, CancelToken token) {
  const SharedRegion main = stream.main;
  const ChunkIds initial = main->catalog->AroundOrColumn(position, RegionPlanner::InitialRadius);
  if (!main->planner || initial.empty()) co_return initial;
  ObserveNetworkPlan(stream, co_await main->planner->PlanInitial(position, token));
  // The region may have been closed or replaced while the plan was made, and its chunks would then
  // be of no use.
  if (token.IsCancelled() || !stream.IsLive(*main)) throw CancelledError(token);
  co_return initial;
}

Task<> MainRegionPasses::PublishInitialNetworkChunks(ChunkIds initial, CancelToken token,
                                                     RegionChunkStreamer::Progress progress) {
  const SharedRegion main = stream.main;
  if (!main->planner) co_return co_await main->streamer->Update(initial, token, progress);

  const CancelSource source(token);
  const CancelToken wanted = source.Token();
  // No required chunks are given, so PassPending stays false. No interest is given either, so
  // IsPlanned matches nothing and a new plan can be made afterwards.
  work.BeginMain({source}, "PublishInitialNetworkChunks");
  const AtExit ended([&] { work.End(source); });
  const Permit gate = co_await work.residencyGate.Acquire(wanted);
  wanted.ThrowIfCancelled();
  co_await residency.LoadFloor({.token = wanted, .center = *stream.position, .primaryProgress = progress}, initial);
}

// ---- Passes

Task<> MainRegionPasses::RunPass(ChunkIds required, std::optional<ChunkIds> nearby, PlanInterest interest) {
  const CancelSource source;
  const CancelToken token = source.Token();
  work.BeginMain({source, std::move(required), interest}, "StreamNetworkWindow");
  // Changes nothing if a newer request has already taken the place of this one.
  const AtExit ended([&] { work.End(source); });
  const HostOperation operation(stream.host);
  const std::int64_t started = Nanoseconds();
  try {
    // The permit is local to the try block, so it is released before a handler runs.
    const Permit gate = co_await work.residencyGate.Acquire(token);
    token.ThrowIfCancelled();
    co_await residency.UpdateNetworkResidency({.token = token, .center = *stream.position}, nearby, {});
    token.ThrowIfCancelled();
    ShowResidency();
    failures.ForgetRecoveries();
    work.ChooseAtOnce();
    LogNetworkPass("built", started);
  } catch (const CancelledError& error) {
    // If the token of this pass is cancelled, the log names the reason given to CancelMainRequest.
    // Otherwise the cancellation came from deeper down, and its own message is logged.
    LogNetworkPass("cancelled", started, token.IsCancelled() ? "revision by " + work.CancelledBy() : error.Message());
    if (!token.IsCancelled()) work.PlanAgain();  // the chunks of this pass are still wanted
  } catch (const std::exception& error) {
    LogNetworkPass("failed", started, Concat(ErrorName(error), ": ", error.what()));
    // An error that arrives after cancellation is only logged, so an outdated pass cannot mark the
    // stream as failed.
    if (!token.IsCancelled()) failures.Fail(L::T("Не удалось загрузить ближайшую область: ") + error.what(), error);
  }
}

void MainRegionPasses::ShowResidency() {
  const std::vector<SharedRegion> regions = stream.AllRegions();
  int chunks = 0;
  for (const SharedRegion& region : regions) chunks += region->ResidentCount();
  stream.host.status = L::F("Мир рядом · {0} частей в {1} областях", chunks, int(regions.size()));
}

void MainRegionPasses::LogNetworkPass(std::string_view outcome, std::int64_t started, std::string_view reason) const {
  const RegionChunkStreamer* streamer = stream.Streams() ? stream.main->streamer.get() : nullptr;
  LogInfo("OVWorldTiming pass ", outcome, " ms=", MillisecondsSince(started),
          " resident=", streamer ? streamer->ResidentCount() : 0, " loading=", streamer ? streamer->LoadingCount() : 0,
          reason.empty() ? "" : " reason=", reason);
}

// ---- Without a budget

Task<> MainRegionPasses::StreamRegion(ChunkIds desired) {
  const HostOperation operation(stream.host);
  const SharedRegion region = stream.main;
  region->desired = desired;
  try {
    co_await region->streamer->Update(desired, stream.host.lifetime.Token());
    // The main region was replaced during the wait, so this result must not clear failures or
    // overwrite the status of the new region.
    if (region != stream.main) co_return;
    failures.ForgetRecoveries();
    stream.host.status =
        L::F("Обзор мира · загружено {0}/{1} частей", region->ResidentCount(), region->catalog->Count());
  } catch (const CancelledError&) {
    // A newer choice has taken over.
  } catch (const std::exception& error) {
    if (region == stream.main) failures.Fail(L::T("Ошибка загрузки части мира: ") + error.what(), error);
  }
}

}  // namespace orvessa
