/*
 * Collects the ids of the chunks that must be present under the player and along his next step.
 * Points sampled on the step are turned into chunk ids by the region's catalog, and Union merges
 * them into one sorted list. For the main region the result is cached together with the state it
 * was computed from.
 */
#include "host/interest/stream_floor.h"

#include <algorithm>

#include "host/interest/owned_ground.h"
#include "measure/game_performance.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

// Calls visit(point, isEnd) for points at most a metre apart.
template <class F>
void ForEachPoint(CoverageStep step, F visit) {
  // A step of 2.5 m gives 3 parts and 4 points. A step of zero length still gives one part, which
  // avoids a division by zero and visits the same point twice, both times as an end.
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

const ChunkIds& StreamFloor::RequiredNetworkChunks() const {
  const Ref<SceneObject>& root = stream.main->root;
  // The ground stamps make the key differ when the ground changes under a player who stands still.
  FloorKey key{root ? root->Id() : 0, stream.position, stream.coverage};
  if (key.position) key.here = WorldSurfaceChunk::GroundStamp(*key.position);
  if (key.coverage) key.ahead = WorldSurfaceChunk::GroundStamp(key.coverage->to);
  if (key == floorKey) {
    // Counted as well, since the floor includes the protected ground.
    GamePerformance::Increment("World.ProtectedGroundCacheHits");
    GamePerformance::Increment("World.RequiredGroundCacheHits");
    return floor;
  }
  floor = FindRequiredChunks();
  floorKey = key;
  return floor;
}

ChunkIds StreamFloor::FindRequiredChunks() const {
  const auto scope = GamePerformance::Measure("World.RequiredGround");
  const LoadedRegion& main = *stream.main;
  auto protecting = GamePerformance::Measure("World.ProtectedGround");
  ChunkIds required = ProtectedOwnedNetworkChunks(main);
  // Ends the inner measurement here, so that the catalog lookups below count only as required
  // ground.
  protecting.Dispose();
  if (stream.position && index.SameNetworkTile(*stream.position))
    required = Union(std::move(required), main.catalog->AroundOrColumn(*stream.position, StandingMargin));
  if (!stream.coverage) return required;
  // Ends are not treated specially here. The wide standing margin applies only around the current
  // position, and the whole step gets the narrow one.
  ForEachPoint(*stream.coverage, [&](Vec3 point, bool) {
    if (index.SameNetworkTile(point)) required = Union(std::move(required), main.catalog->Around(point, PassingMargin));
  });
  return required;
}

ChunkIds StreamFloor::RequiredOwnedNetworkChunks(const LoadedRegion& region, CoverageStep step) const {
  ChunkIds required;
  ForEachPoint(step, [&](Vec3 point, bool isEnd) {
    if (!index.Covers(region.job, point)) return;
    required = Union(std::move(required), isEnd ? region.catalog->AroundOrColumn(point, StandingMargin)
                                                : region.catalog->Around(point, PassingMargin));
  });
  return required;
}

ChunkIds StreamFloor::ProtectedOwnedNetworkChunks(const LoadedRegion& region) const {
  const auto scope = GamePerformance::Measure("World.ProtectedOwnedGround");
  ChunkIds ids;
  const auto probe = [&](Vec3 point) {
    if (!region.root || !index.Covers(region.job, point)) return;
    if (const SceneObject* anchor = OwnedGround::Carrier(*region.root, point))
      ids = Union(std::move(ids), {anchor->name});
  };
  // Only the position and the end of the step are probed, not the points between them.
  if (stream.position) probe(*stream.position);
  if (stream.coverage) probe(stream.coverage->to);
  return ids;
}

}  // namespace orvessa
