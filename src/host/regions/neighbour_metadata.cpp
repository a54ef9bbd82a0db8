/*
 * Finds or opens the planner of a region's job, so that one already in use can serve again. Both
 * ways of opening ask Known first, which looks at the entry planner, the scene and the cache. Only
 * the adjacent route fills the cache, after it has read the job's files and region index.
 */
#include "host/regions/neighbour_metadata.h"

#include "measure/game_performance.h"
#include "protocol/localization.h"
#include "world/streaming/region_planner.h"

namespace orvessa {

NeighbourMetadata::Planner NeighbourMetadata::Known(const std::string& job) {
  const SharedRegion main = stream.main, neighbour = stream.FindNeighbour(job);
  const Planner* remembered = prepared.Find(job);
  // The session must match as well, because a planner left from an earlier session can carry the
  // same job id.
  for (const Planner& planner : {entryPlanner, main ? main->planner : nullptr, neighbour ? neighbour->planner : nullptr,
                                 remembered ? *remembered : nullptr})
    if (planner && planner->JobID() == job && planner->Session() == stream.Session()) return planner;
  return nullptr;
}

Task<NeighbourMetadata::Planner> NeighbourMetadata::OpenPlanner(std::string job, std::string regionPath,
                                                                CancelToken token) {
  if (Planner known = Known(job)) co_return known;
  Planner planner = co_await RegionPlanner::Open(stream.Session(), job, regionPath, token);
  // The session may change during the wait; throwing here also keeps such a planner out of the
  // cache.
  if (token.IsCancelled() || planner->Session() != stream.Session()) throw CancelledError(token);
  co_return planner;
}

Task<NeighbourMetadata::Planner> NeighbourMetadata::OpenAdjacentNetworkMetadata(std::string job, CancelToken token) {
  // Needed even for a cached planner: the file list of its job may have been dropped, but its chunks need it.
  const RegionFiles files = co_await index.FilesOf(job, token);
  Planner planner = Known(job);
  GamePerformance::Increment(planner ? "world.metadata_cache_hits" : "world.metadata_cache_misses");
  if (planner) co_return planner;
  if (!files.Index()) throw DataError(L::T("Нет индекса соседней карты"));
  co_await index.ReadRegion(job, token);
  // OpenPlanner asks Known again, as another caller may have supplied the planner during the waits
  // above.
  planner = co_await OpenPlanner(job, files.Index()->path, token);
  prepared.Set(job, planner, planner->MetadataBytes());
  co_return planner;
}

void NeighbourMetadata::RemovePreparedAdjacentMetadata(const std::string& job) {
  if (prepared.Remove(job)) GamePerformance::Increment("world.metadata_removed");
}

}  // namespace orvessa
