/*
 * Reacts to a movement step before it is taken. A step that ends outside the main region becomes a
 * request for the neighbour; one that ends inside may start a pass for its floor, cancel work that
 * brings other chunks, or bring the next choice forward. A retry first cancels the neighbour's
 * work and starts afresh after a failure, then goes through the same request.
 */
#include "host/streaming/stream_coverage.h"

#include <algorithm>

#include "host/host_world.h"

namespace orvessa {
namespace {

void RequireBounded(CoverageStep step, const char* refusal) {
  // Negated so that NaN is refused too: every comparison with NaN is false, so `distance >
  // Maximum` would let it through.
  if (!(glm::distance(step.from, step.to) <= StreamedWorld::MaximumCoverageStep)) throw ArgumentError(refusal);
}

}  // namespace

void StreamCoverage::RequestNetworkStreamCoverage(CoverageStep step) {
  RequireBounded(step, "Coverage requires one finite, bounded actual movement step");
  if (!world.stream.Streams() || world.stream.host.regionLoading) return;
  const bool fromMain = world.index.SameNetworkTile(step.from);
  if (!fromMain && !world.index.Serving(step.from)) return;
  world.stream.coverage = step;

  if (!world.index.SameNetworkTile(step.to)) return world.requests.RequestAdjacentNetworkWindow(step);
  if (fromMain) world.requests.RequestAdjacentFloorAhead(step);
  const LoadedRegion& main = *world.stream.main;
  if (main.pack) return;
  if (!fromMain && main.window && !world.work.Neighbour() && !world.failures.HasFailed())
    return StepIntoMainRegion(step);
  YieldToFloor(step.to);
}

// The pump rests while the player is outside the main region, so the pass is started here.
void StreamCoverage::StepIntoMainRegion(CoverageStep step) {
  ChunkIds required = world.floor.RequiredOwnedNetworkChunks(*world.stream.main, step);
  // Only the floor is set and the other fields keep their defaults, so the same floor on the next
  // step gives an equal interest.
  const WindowInterest interest{IdDigest(required)};
  if (!world.work.IsPlanned(interest)) world.primary.StreamNetworkWindow(required, {}, interest).Detach();
}

// Work that does not bring the floor which is needed now makes way for work that does.
void StreamCoverage::YieldToFloor(Vec3 to) {
  const LoadedRegion& main = *world.stream.main;
  // `includes` needs both id lists in the same sorted order. With a floor of {a, b}, a pass for
  // {a, c} is cancelled and one for {a, b, c} goes on.
  if (world.work.PassPending() &&
      !std::ranges::includes(*world.work.Window()->required, world.floor.RequiredNetworkChunks()))
    world.work.CancelNetworkWindowWork("RequestNetworkStreamCoverage");
  if (world.work.Neighbour() && !world.work.WalksIntoNeighbour() &&
      !main.streamer->HoldsAll(world.floor.RequiredNetworkChunks()))
    world.work.CancelAdjacentNetworkRequest();
  if (!main.streamer->HoldsAll(main.catalog->Around(to, StreamFloor::StandingMargin))) world.work.ChooseAtOnce();
}

void StreamCoverage::RetryNetworkStreamCoverage(CoverageStep step) {
  RequireBounded(step, "Coverage retry requires one finite, bounded actual movement step");
  if (!world.stream.Streams() || world.stream.host.regionLoading || world.stream.host.streamingPaused) return;
  if (!world.index.SameNetworkTile(step.from) && !world.index.Serving(step.from)) return;
  world.work.CancelAdjacentNetworkRequest();
  world.failures.StartAgain("RetryNetworkStreamCoverage");
  RequestNetworkStreamCoverage(step);
}

}  // namespace orvessa
