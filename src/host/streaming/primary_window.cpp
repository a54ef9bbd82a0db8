/*
 * Streams the main region, both for an opening and during play. InitialNetworkChunks chooses the
 * chunks around the position and PublishInitialNetworkChunks brings them in; later
 * StreamNetworkWindow runs passes over the main region and its neighbours. These passes and the
 * budgeted first publish register with `work` and then wait for one residency gate, so they change
 * the chunks one after another. StreamRegion serves a region without a budget and bypasses both.
 */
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
  // The shared pointer keeps the region alive across the await, even if stream.main is exchanged
  // meanwhile.
  const SharedRegion main = world.stream.main;
  const ChunkIds initial = main->catalog->AroundOrColumn(position, WorldStreamingWindow::InitialRadius);
  if (!main->window || initial.empty()) co_return initial;
  // The plan is made for the status display; the chunks returned are still those from the catalog.
  world.status.ObserveNetworkPlan(co_await main->window->PlanInitial(position, token));
  // The region may have been closed during planning without this token being cancelled, so both
  // are checked.
  if (token.IsCancelled() || !world.stream.IsLive(*main)) throw CancelledError(token);
  co_return initial;
}

Task<> PrimaryWindow::PublishInitialNetworkChunks(ChunkIds initial, CancelToken token,
                                                  RegionChunkStreamer::Progress progress) {
  const SharedRegion main = world.stream.main;
  if (!main->window) co_return co_await main->streamer->Update(initial, token, progress);

  const CancelSource source(token);
  const CancelToken wanted = source.Token();
  // Registered before the wait for the gate, so that `work` knows of this request while it is
  // still queued. The token is checked again afterwards, because a cancel may arrive during the
  // wait.
  world.work.BeginWindow({source}, "PublishInitialNetworkChunks");
  const AtExit ended([&] { world.work.End(source); });
  const Permit gate = co_await world.work.residencyGate.Acquire(wanted);
  wanted.ThrowIfCancelled();
  co_await world.residency.LoadFloor({.token = wanted,
                                      .requireCurrent = [wanted] { wanted.ThrowIfCancelled(); },
                                      .center = *world.stream.position,
                                      .primaryProgress = progress},
                                     initial);
}

// ---- Passes

Task<> PrimaryWindow::StreamNetworkWindow(ChunkIds required, ChunkIds nearby, WindowInterest interest) {
  // Takes no token from the caller: the source is made here and handed to BeginWindow, so
  // cancelling this pass goes through `work`.
  const CancelSource source;
  const CancelToken token = source.Token();
  world.work.BeginWindow({source, std::move(required), interest}, "StreamNetworkWindow");
  const AtExit ended([&] { world.work.End(source); });
  const HostOperation operation(world.stream.host);
  const std::int64_t started = Nanoseconds();
  try {
    const Permit gate = co_await world.work.residencyGate.Acquire(token);
    token.ThrowIfCancelled();
    const std::string viewFailure = co_await world.residency.UpdateNetworkResidency(
        {.token = token, .requireCurrent = [token] { token.ThrowIfCancelled(); }, .center = *world.stream.position},
        nearby, {});
    token.ThrowIfCancelled();
    ShowResidency();
    world.failures.ForgetRecoveries();
    world.work.ChooseAtOnce();
    LogNetworkPass(viewFailure.empty() ? "built" : "failed", started, viewFailure);
  } catch (const CancelledError& error) {
    // There are two kinds of cancellation. If this pass's own token is cancelled, something else
    // has taken over and nothing is left to do. Otherwise the pass gave up by itself, for example
    // because a neighbour closed, and has to be planned again.
    LogNetworkPass("cancelled", started,
                   token.IsCancelled() ? "revision by " + world.work.CancelledBy() : error.Message());
    if (!token.IsCancelled()) world.work.PlanAgain();  // what it was to bring is still wanted
  } catch (const std::exception& error) {
    LogNetworkPass("failed", started, Concat(ErrorName(error), ": ", error.what()));
    // An error that arrives after the pass was cancelled is logged but does not mark the stream as
    // failed.
    if (!token.IsCancelled())
      world.failures.Fail(L::T("Не удалось загрузить ближайшую область: ") + FailureText(error), error);
  }
}

void PrimaryWindow::ShowResidency() {
  const std::vector<SharedRegion> regions = world.stream.AllRegions();
  int chunks = 0;
  for (const SharedRegion& region : regions) chunks += region->ResidentCount();
  world.stream.host.status = L::F("Мир рядом · {0} частей в {1} областях", chunks, int(regions.size()));
}

void PrimaryWindow::LogNetworkPass(std::string_view outcome, std::int64_t started, std::string_view reason) const {
  const RegionChunkStreamer* streamer = world.stream.Streams() ? world.stream.main->streamer.get() : nullptr;
  LogInfo("OVWorldTiming pass ", outcome, " ms=", MillisecondsSince(started),
          " resident=", streamer ? streamer->ResidentCount() : 0, " loading=", streamer ? streamer->LoadingCount() : 0,
          reason.empty() ? "" : " reason=", reason);
}

// ---- Without a budget

Task<> PrimaryWindow::StreamRegion(ChunkIds desired) {
  // The region is held for the whole call, and stream.main is compared with it after the await. A
  // region that has been replaced meanwhile neither writes the status nor marks the stream as
  // failed.
  const HostOperation operation(world.stream.host);
  const SharedRegion region = world.stream.main;
  region->desired = desired;
  try {
    co_await region->streamer->Update(desired, world.stream.host.lifetime.Token());
    if (region != world.stream.main) co_return;
    world.failures.ForgetRecoveries();
    world.stream.host.status =
        L::F("Обзор мира · загружено {0}/{1} частей", region->ResidentCount(), region->catalog->Count());
  } catch (const CancelledError&) {
    // A newer choice has taken over.
  } catch (const std::exception& error) {
    if (region == world.stream.main)
      world.failures.Fail(L::T("Ошибка загрузки части мира: ") + FailureText(error), error);
  }
}

}  // namespace orvessa
