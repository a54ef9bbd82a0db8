#include "host/streaming/region_crossing.h"

#include <algorithm>

#include "content/delivery/content_delivery_session.h"
#include "host/host_world.h"
#include "measure/game_performance.h"
#include "measure/lap_timer.h"
#include "measure/perf_flags.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/wait.h"
#include "world/packs/region_pack_world.h"
#include "world/streaming/world_streaming_window.h"

namespace orvessa {

// ---- Crossing

bool RegionCrossing::TrySeamlessRegionCrossing(Vec3 position) {
  if (!world.stream.Streams() || world.stream.Opening() || world.failures.HasFailed()) return false;
  if (!TryPromoteAdjacentNetworkWorld(position)) return false;
  world.neighbours.RecordNetworkStreamPosition(position);
  GamePerformance::Increment("world.seamless_crossings");
  LogInfo("OVWorldRegion seamless crossing to ", world.stream.main->job, world.stream.main->pack ? " (pack)" : "");
  world.packNeighbours.BuildNeighbours(position, "crossing").Detach();
  return true;
}

bool RegionCrossing::TryPromoteAdjacentNetworkWorld(Vec3 position) {
  const LoadedRegion* next = world.index.Serving(position);
  if (!next || !world.stream.main || !world.ground.TryOwnedNetworkGround(*next, position)) return false;
  const std::optional<int> place = world.stream.host.content.regions.jobs.IndexOf(next->job);
  if (!place) return false;
  world.work.CancelRequests("TryPromoteAdjacentNetworkWorld");

  StreamState& stream = world.stream;
  const SharedRegion left = std::exchange(stream.main, stream.neighbours.extract(next->job).mapped());
  left->ready = true;
  left->viewInterest.reset();
  stream.neighbours[left->job] = left;
  if (world.stream.cameraTarget) world.stream.cameraTarget->SetParent(next->root.Get());
  world.stream.host.selectedRegion = *place;
  stream.coverage.reset();
  world.work.PlanAgainAtOnce();
  return true;
}

bool RegionCrossing::HoldRegionCrossing(Vec3 position) const {
  const std::optional<WorldTile> tile =
      world.stream.Streams() ? WorldTile::OfJob(world.stream.main->job) : std::nullopt;
  return tile && tile->WidestGap(position) < CrossingHoldUnits && world.ground.NetworkGroundReady(position);
}

// ---- A teleport within what is loaded

bool RegionCrossing::CanKeepPublishedNetworkWorldVisible(Vec3 position) const {
  const StreamState& stream = world.stream;
  if (!stream.Streams() || world.work.PreparesFiles() || stream.host.streamingPaused || world.failures.HasFailed())
    return false;
  const LoadedRegion& main = *stream.main;
  return main.window && stream.IsLive(main) && main.ResidentCount() > 0 && stream.position &&
         world.index.SameNetworkTile(position) && world.index.SameNetworkTile(*stream.position) &&
         glm::distance(position, *stream.position) <= world.interest.NetworkViewRadius();
}

bool RegionCrossing::TryReusePublishedNetworkWorld(Vec3 position) {
  if (world.stream.Opening() || !CanKeepPublishedNetworkWorldVisible(position)) return false;
  const LoadedRegion& main = *world.stream.main;
  const ChunkIds required = main.window->Initial(position);
  if (required.empty() || std::ssize(required) > WorldStreamingWindow::InitialChunkLimit ||
      !main.streamer->HoldsAll(required) || !world.ground.TryOwnedNetworkGround(main, position) ||
      !world.residency.WithinLimits(world.interest.NetworkViewLimits()))
    return false;

  world.work.CancelRequests("TryReusePublishedNetworkWorld");
  main.streamer->CancelPending();
  world.stream.coverage.reset();
  world.interest.ResetNetworkStreamingMovement();
  world.neighbours.RecordNetworkStreamPosition(position);
  if (world.stream.cameraTarget) world.stream.cameraTarget->SetPosition(position);
  world.stream.host.networkWorldPreparing = true;
  world.work.ChooseAtOnce();
  return true;
}

}  // namespace orvessa
