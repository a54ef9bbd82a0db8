/*
 * Moves the player without a loading screen, either into a neighbour that is already loaded or to
 * a near place in the same region. Both ways test everything first and change the stream
 * afterwards, so a `false` leaves it as it was and the caller can fall back on a full opening.
 * TrySeamlessRegionCrossing adds the follow-up of a crossing in play to
 * TryPromoteAdjacentNetworkWorld, which an opening also uses directly.
 */
#include "host/streaming/region_crossing.h"

#include "measure/game_performance.h"
#include "runtime/log.h"
#include "world/streaming/region_planner.h"

namespace orvessa {

// ---- Crossing

bool RegionCrossing::NetworkRegionChanged(Vec3 position) const {
  return stream.Streams() && !stream.host.regionLoading && !with.index.SameNetworkTile(position);
}

bool RegionCrossing::TrySeamlessRegionCrossing(Vec3 position) {
  if (!stream.Streams() || stream.Opening() || failures.HasFailed()) return false;
  if (!TryPromoteAdjacentNetworkWorld(position)) return false;
  with.neighbours.RecordNetworkStreamPosition(position);
  GamePerformance::Increment("world.seamless_crossings");
  LogInfo("OVWorldRegion seamless crossing to ", stream.main->job, stream.main->pack ? " (pack)" : "");
  with.packNeighbours.BuildNeighbours(position, "crossing").Detach();
  return true;
}

bool RegionCrossing::TryPromoteAdjacentNetworkWorld(Vec3 position) {
  const LoadedRegion* next = with.index.Serving(position);
  if (!next || !stream.main || !with.ground.TryOwnedNetworkGround(*next, position)) return false;
  const std::optional<int> place = stream.host.content.regions.jobs.IndexOf(next->job);
  if (!place) return false;
  // Requests made for the old main region are cancelled before the roles change.
  work.CancelRequests("TryPromoteAdjacentNetworkWorld");

  // The neighbour must be in stream.neighbours, since mapped() needs an extracted entry. The old
  // main region is kept as a neighbour, so walking back can promote it again.
  const SharedRegion left = std::exchange(stream.main, stream.neighbours.extract(next->job).mapped());
  left->ready = true;
  left->viewInterest.reset();
  stream.neighbours[left->job] = left;
  // The target belongs under the root of the new main region; `next` is still valid, because
  // stream.main now holds it.
  if (stream.cameraTarget) stream.cameraTarget->SetParent(next->root.Get());
  stream.host.selectedRegion = *place;
  stream.coverage.reset();
  work.PlanAgainAtOnce();
  return true;
}

// Holds while the gap to the main region's tile is below the limit: 1199 units hold, 1200 do not.
// Ground must also be ready at the position.
bool RegionCrossing::HoldRegionCrossing(Vec3 position) const {
  const std::optional<WorldTile> tile = stream.Streams() ? WorldTile::OfJob(stream.main->job) : std::nullopt;
  return tile && tile->WidestGap(position) < CrossingHoldUnits && with.ground.NetworkGroundReady(position);
}

// ---- Teleports within the loaded regions

bool RegionCrossing::CanKeepPublishedNetworkWorldVisible(Vec3 position) const {
  // Both the recorded position and the new one must lie in the current tile, at most one view
  // radius apart.
  if (!stream.Streams() || work.PreparesFiles() || stream.host.streamingPaused || failures.HasFailed()) return false;
  const LoadedRegion& main = *stream.main;
  return main.planner && stream.IsLive(main) && main.ResidentCount() > 0 && stream.position &&
         with.index.SameNetworkTile(position) && with.index.SameNetworkTile(*stream.position) &&
         glm::distance(position, *stream.position) <= with.interest.NetworkViewRadius();
}

bool RegionCrossing::TryReusePublishedNetworkWorld(Vec3 position) {
  if (stream.Opening() || !CanKeepPublishedNetworkWorldVisible(position)) return false;
  const LoadedRegion& main = *stream.main;
  const ChunkIds required = main.planner->Initial(position);
  // The chunks needed at the destination must be resident already, since nothing is loaded here.
  // An empty set counts as a refusal, not as satisfied.
  if (required.empty() || std::ssize(required) > RegionPlanner::InitialChunkLimit ||
      !main.streamer->HoldsAll(required) || !with.ground.TryOwnedNetworkGround(main, position) ||
      !stream.WithinLimits(with.interest.NetworkViewLimits()))
    return false;

  work.CancelRequests("TryReusePublishedNetworkWorld");
  main.streamer->CancelPending();
  stream.coverage.reset();
  with.interest.ResetNetworkStreamingMovement();
  with.neighbours.RecordNetworkStreamPosition(position);
  if (stream.cameraTarget) stream.cameraTarget->SetPosition(position);
  // OpenNetworkWorld leaves the same flag set on success, so a reused world is left in the same
  // state of preparation.
  stream.host.networkWorldPreparing = true;
  work.ChooseAtOnce();
  return true;
}

}  // namespace orvessa
