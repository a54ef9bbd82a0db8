#include "host/streaming/stream_coverage.h"

#include <algorithm>

#include "host/host_world.h"
#include "measure/game_performance.h"
#include "runtime/log.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr double FirstRetrySeconds = 3, LongestRetrySeconds = 30;
constexpr double OptionalFailureSeconds = 60;
constexpr int OptionalFailureLines = 16;  // within that time

void RequireBounded(CoverageStep step, const char* refusal) {
  if (!(glm::distance(step.from, step.to) <= StreamedWorld::MaximumCoverageStep)) throw ArgumentError(refusal);
}

// Points at most a metre apart: visit(point, whether it is an end).
template <class F>
void ForEachPoint(CoverageStep step, F visit) {
  const int parts = std::max(1, TruncateTo<int>(std::ceil(glm::distance(step.from, step.to))));
  for (int i = 0; i <= parts; ++i) visit(step.from + (step.to - step.from) * (float(i) / parts), i == 0 || i == parts);
}

}  // namespace

ChunkIds Union(ChunkIds some, const ChunkIds& more) {
  some.insert(some.end(), more.begin(), more.end());
  std::ranges::sort(some);
  some.erase(std::unique(some.begin(), some.end()), some.end());
  return some;
}

// ---- Requests

void StreamCoverage::RequestNetworkStreamCoverage(CoverageStep step) {
  RequireBounded(step, "Coverage requires one finite, bounded actual movement step");
  if (!world.Streams() || world.host.regionLoading) return;
  const bool fromMain = world.index.SameNetworkTile(step.from);
  if (!fromMain && !world.neighbours.Serving(step.from)) return;
  world.stream.coverage = step;

  if (!world.index.SameNetworkTile(step.to)) return world.requests.RequestAdjacentNetworkWindow(step);
  if (fromMain) world.requests.RequestAdjacentFloorAhead(step);
  const LoadedRegion& main = *world.regions.main;
  if (main.pack) return;
  if (!fromMain && main.window && !world.stream.neighbourRequest && !world.stream.failed)
    return StepIntoMainRegion(step);
  YieldToFloor(step.to);
}

// The pump rests while the player is outside the main region, so the pass is started here.
void StreamCoverage::StepIntoMainRegion(CoverageStep step) {
  ChunkIds required = RequiredOwnedNetworkChunks(*world.regions.main, step);
  const WindowInterest interest{IdDigest(required)};
  if (interest != world.stream.windowInterest) world.primary.StreamNetworkWindow(required, {}, interest).Detach();
}

// Work that does not bring the floor which is needed now makes way for work that does.
void StreamCoverage::YieldToFloor(Vec3 to) {
  StreamState& stream = world.stream;
  const LoadedRegion& main = *world.regions.main;
  if (stream.PassPending() && !std::ranges::includes(*stream.windowRequest->required, RequiredNetworkChunks()))
    world.primary.CancelNetworkWindowWork("RequestNetworkStreamCoverage");
  if (stream.neighbourRequest && stream.neighbourRequest->visualOnly &&
      !main.streamer->HoldsAll(RequiredNetworkChunks()))
    world.requests.CancelAdjacentNetworkRequest();
  if (!main.streamer->HoldsAll(main.catalog->Around(to, StandingMargin))) stream.nextUpdate = 0;
}

void StreamCoverage::RetryNetworkStreamCoverage(CoverageStep step) {
  RequireBounded(step, "Coverage retry requires one finite, bounded actual movement step");
  if (!world.Streams() || world.host.regionLoading || world.host.streamingPaused) return;
  if (!world.index.SameNetworkTile(step.from) && !world.neighbours.Serving(step.from)) return;
  world.requests.CancelAdjacentNetworkRequest();
  StartAgain("RetryNetworkStreamCoverage");
  RequestNetworkStreamCoverage(step);
}

// ---- The floor

const ChunkIds& StreamCoverage::RequiredNetworkChunks() const {
  const StreamState& stream = world.stream;
  const Ref<SceneObject>& root = world.regions.main->root;
  FloorKey key{root ? root->Id() : 0, stream.position, stream.coverage};
  if (key.position) key.here = WorldSurfaceChunk::GroundStamp(*key.position);
  if (key.coverage) key.ahead = WorldSurfaceChunk::GroundStamp(key.coverage->to);
  if (key == floorKey) {
    // The protected ground is part of it.
    GamePerformance::Increment("World.ProtectedGroundCacheHits");
    GamePerformance::Increment("World.RequiredGroundCacheHits");
    return floor;
  }
  floor = FindRequiredChunks();
  floorKey = key;
  return floor;
}

ChunkIds StreamCoverage::FindRequiredChunks() const {
  const auto scope = GamePerformance::Measure("World.RequiredGround");
  const StreamState& stream = world.stream;
  const LoadedRegion& main = *world.regions.main;
  auto protecting = GamePerformance::Measure("World.ProtectedGround");
  ChunkIds required = ProtectedOwnedNetworkChunks(main);
  protecting.Dispose();
  if (stream.position && world.index.SameNetworkTile(*stream.position))
    required = Union(std::move(required), main.catalog->AroundOrColumn(*stream.position, StandingMargin));
  if (!stream.coverage) return required;
  ForEachPoint(*stream.coverage, [&](Vec3 point, bool) {
    if (world.index.SameNetworkTile(point))
      required = Union(std::move(required), main.catalog->Around(point, PassingMargin));
  });
  return required;
}

ChunkIds StreamCoverage::RequiredOwnedNetworkChunks(const LoadedRegion& region, CoverageStep step) const {
  ChunkIds required;
  ForEachPoint(step, [&](Vec3 point, bool isEnd) {
    if (!world.index.Covers(region.job, point)) return;
    required = Union(std::move(required), isEnd ? region.catalog->AroundOrColumn(point, StandingMargin)
                                                : region.catalog->Around(point, PassingMargin));
  });
  return required;
}

ChunkIds StreamCoverage::ProtectedOwnedNetworkChunks(const LoadedRegion& region) const {
  const auto scope = GamePerformance::Measure("World.ProtectedOwnedGround");
  ChunkIds ids;
  const auto probe = [&](Vec3 point) {
    if (!region.root || !world.index.Covers(region.job, point)) return;
    if (const SceneObject* anchor = OwnedGround::Carrier(*region.root, point))
      ids = Union(std::move(ids), {anchor->name});
  };
  if (world.stream.position) probe(*world.stream.position);
  if (world.stream.coverage) probe(world.stream.coverage->to);
  return ids;
}

// ---- Failures

void StreamCoverage::Fail(std::string failure, const std::exception& error) {
  world.stream.failed = true;
  world.host.status = world.stream.failure = std::move(failure);
  LogException("[OVWorld] The stream has failed", error);
}

void StreamCoverage::RecoverFailedNetworkStream() {
  StreamState& stream = world.stream;
  if (!stream.failed) return failedAt.reset();
  if (!world.Streams() || world.Opening() || world.host.streamingPaused) return;
  if (!failedAt) failedAt = world.Now();
  if (world.Now() - *failedAt < std::min(LongestRetrySeconds, std::ldexp(FirstRetrySeconds, stream.recoveries))) return;
  LogInfo("[OVWorld] stream auto-retry ", ++stream.recoveries, " after: ", stream.failure);
  GamePerformance::Increment("world.stream_auto_retries");
  StartAgain("RecoverFailedNetworkStream");
}

void StreamCoverage::StartAgain(std::string_view reason) {
  world.primary.CancelNetworkWindowWork(reason);
  failedAt.reset();
  world.stream.failed = false;
  world.stream.failure.clear();
  world.regions.main->desired.clear();  // so that a region without a window is asked again too
  world.stream.PlanAgainAtOnce();
}

void StreamCoverage::ReportNetworkOptionalFailure(const std::exception& error) {
  GamePerformance::Increment("world.optional_failures");
  if (world.Now() - optionalFailuresSince >= OptionalFailureSeconds) {
    optionalFailuresSince = world.Now();
    optionalFailures = 0;
  }
  if (++optionalFailures > OptionalFailureLines) return;
  const bool ofTheDevice = dynamic_cast<const IoError*>(&error) || dynamic_cast<const AccessError*>(&error);
  LogWarning("[OVWorld] optional view retained current floor: ",
             ofTheDevice ? DescribeError(error) : Concat(ErrorName(error), ' ', error.what()));
}

}  // namespace orvessa
