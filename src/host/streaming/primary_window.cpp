#include "host/streaming/primary_window.h"

#include "host/host_world.h"
#include "measure/game_performance.h"
#include "measure/lap_timer.h"
#include "protocol/failure_text.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "world/streaming/world_streaming_window.h"

namespace orvessa {

// ---- The first chunks

Task<ChunkIds> PrimaryWindow::InitialNetworkChunks(Vec3 position, CancelToken token) {
  const SharedRegion main = world.regions.main;
  const ChunkIds initial = main->catalog->AroundOrColumn(position, WorldStreamingWindow::InitialRadius);
  if (!main->window || initial.empty()) co_return initial;
  world.status.ObserveNetworkPlan(co_await main->window->PlanInitial(position, token));
  if (token.IsCancelled() || !world.IsLive(*main)) throw CancelledError(token);
  co_return initial;
}

Task<> PrimaryWindow::PublishInitialNetworkChunks(ChunkIds initial, CancelToken token,
                                                  RegionChunkStreamer::Progress progress) {
  const SharedRegion main = world.regions.main;
  if (!main->window) co_return co_await main->streamer->Update(initial, token, progress);

  world.requests.CancelAdjacentNetworkRequest();
  CancelNetworkWindowWork("PublishInitialNetworkChunks");
  const CancelSource source(token);
  const CancelToken wanted = source.Token();
  world.stream.windowRequest = {source};
  const AtExit ended([&] { EndRequest(source); });
  const Permit gate = co_await world.stream.residencyGate.Acquire(wanted);
  wanted.ThrowIfCancelled();
  co_await world.residency.LoadFloor({.token = wanted,
                                      .requireCurrent = [wanted] { wanted.ThrowIfCancelled(); },
                                      .center = *world.stream.position,
                                      .primaryProgress = progress},
                                     initial);
}

// ---- Passes

Task<> PrimaryWindow::StreamNetworkWindow(ChunkIds required, ChunkIds nearby, WindowInterest interest) {
  StreamState& stream = world.stream;
  CancelNetworkWindowWork("StreamNetworkWindow");
  const CancelSource source;
  const CancelToken token = source.Token();
  stream.windowRequest = {source, std::move(required)};
  stream.windowInterest = interest;
  const AtExit ended([&] { EndRequest(source); });
  const HostOperation operation(world.host);
  const std::int64_t started = Nanoseconds();
  try {
    const Permit gate = co_await stream.residencyGate.Acquire(token);
    token.ThrowIfCancelled();
    const std::string viewFailure = co_await world.residency.UpdateNetworkResidency(
        {.token = token, .requireCurrent = [token] { token.ThrowIfCancelled(); }, .center = *stream.position}, nearby,
        {});
    token.ThrowIfCancelled();
    ShowResidency();
    stream.recoveries = 0;
    stream.nextUpdate = 0;
    LogNetworkPass(viewFailure.empty() ? "built" : "failed", started, viewFailure);
  } catch (const CancelledError& error) {
    LogNetworkPass("cancelled", started, token.IsCancelled() ? "revision by " + cancelledBy : error.Message());
    if (!token.IsCancelled()) stream.windowInterest.reset();  // what it was to bring is still wanted
  } catch (const std::exception& error) {
    LogNetworkPass("failed", started, Concat(ErrorName(error), ": ", error.what()));
    if (!token.IsCancelled())
      world.coverage.Fail(L::T("Не удалось загрузить ближайшую область: ") + FailureText(error), error);
  }
}

void PrimaryWindow::CancelNetworkWindowWork(std::string_view by) {
  world.circle.CancelCircularPreparation();
  world.stream.windowInterest.reset();
  if (const auto request = std::exchange(world.stream.windowRequest, std::nullopt)) {
    cancelledBy = by;
    GamePerformance::Increment("world.window_cancel_requests");
    request->source.Cancel();
  }
}

void PrimaryWindow::EndRequest(const CancelSource& source) {
  if (world.stream.windowRequest && world.stream.windowRequest->source == source) world.stream.windowRequest.reset();
}

void PrimaryWindow::ShowResidency() {
  const std::vector<SharedRegion> regions = world.AllRegions();
  int chunks = 0;
  for (const SharedRegion& region : regions) chunks += region->ResidentCount();
  world.host.status = L::F("Мир рядом · {0} частей в {1} областях", chunks, int(regions.size()));
}

void PrimaryWindow::LogNetworkPass(std::string_view outcome, std::int64_t started, std::string_view reason) const {
  const RegionChunkStreamer* streamer = world.Streams() ? world.regions.main->streamer.get() : nullptr;
  LogInfo("OVWorldTiming pass ", outcome, " ms=", MillisecondsSince(started),
          " resident=", streamer ? streamer->ResidentCount() : 0, " loading=", streamer ? streamer->LoadingCount() : 0,
          reason.empty() ? "" : " reason=", reason);
}

// ---- A teleport within what is loaded

bool PrimaryWindow::CanKeepPublishedNetworkWorldVisible(Vec3 position) const {
  const StreamState& stream = world.stream;
  if (!world.Streams() || world.files.IsPreparing() || world.host.streamingPaused || stream.failed) return false;
  const LoadedRegion& main = *world.regions.main;
  return main.window && world.IsLive(main) && main.ResidentCount() > 0 && stream.position &&
         world.index.SameNetworkTile(position) && world.index.SameNetworkTile(*stream.position) &&
         glm::distance(position, *stream.position) <= world.interest.NetworkViewRadius();
}

bool PrimaryWindow::TryReusePublishedNetworkWorld(Vec3 position) {
  if (world.Opening() || !CanKeepPublishedNetworkWorldVisible(position)) return false;
  const LoadedRegion& main = *world.regions.main;
  const ChunkIds required = main.window->Initial(position);
  if (required.empty() || std::ssize(required) > WorldStreamingWindow::InitialChunkLimit ||
      !main.streamer->HoldsAll(required) || !world.ground.TryOwnedNetworkGround(main, position) ||
      !world.residency.WithinLimits(world.interest.NetworkViewLimits()))
    return false;

  world.requests.CancelAdjacentNetworkRequest();
  CancelNetworkWindowWork("TryReusePublishedNetworkWorld");
  main.streamer->CancelPending();
  world.stream.coverage.reset();
  world.interest.ResetNetworkStreamingMovement();
  world.neighbours.RecordNetworkStreamPosition(position);
  if (world.regions.cameraTarget) world.regions.cameraTarget->SetPosition(position);
  world.host.networkWorldPreparing = true;
  world.stream.nextUpdate = 0;
  return true;
}

}  // namespace orvessa
