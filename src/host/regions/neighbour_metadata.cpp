#include "host/regions/neighbour_metadata.h"

#include "measure/game_performance.h"
#include "protocol/localization.h"
#include "world/streaming/world_streaming_window.h"

namespace orvessa {

NeighbourMetadata::Window NeighbourMetadata::Known(const std::string& job) {
  const SharedRegion main = stream.main, neighbour = stream.FindAdjacentNetworkWindow(job);
  const Window* remembered = prepared.Find(job);
  for (const Window& window : {entryWindow, main ? main->window : nullptr, neighbour ? neighbour->window : nullptr,
                               remembered ? *remembered : nullptr})
    if (window && window->JobID() == job && window->Session() == stream.Session()) return window;
  return nullptr;
}

Task<NeighbourMetadata::Window> NeighbourMetadata::OpenNetworkWindow(std::string job, std::string regionPath,
                                                                     CancelToken token) {
  if (Window known = Known(job)) co_return known;
  Window window = co_await WorldStreamingWindow::Open(stream.Session(), job, regionPath, token);
  if (token.IsCancelled() || window->Session() != stream.Session()) throw CancelledError(token);
  co_return window;
}

Task<NeighbourMetadata::Window> NeighbourMetadata::OpenAdjacentNetworkMetadata(std::string job, CancelToken token) {
  // Needed even for a cached window: the file list of its job may have been dropped, but its chunks need it.
  const RegionFiles files = co_await index.FilesOf(job, token);
  Window window = Known(job);
  GamePerformance::Increment(window ? "world.metadata_cache_hits" : "world.metadata_cache_misses");
  if (window) co_return window;
  if (!files.Index()) throw DataError(L::T("Нет индекса соседней карты"));
  co_await index.ReadRegion(job, token);
  window = co_await OpenNetworkWindow(job, files.Index()->path, token);
  prepared.Set(job, window, window->MetadataBytes());
  co_return window;
}

void NeighbourMetadata::RemovePreparedAdjacentMetadata(const std::string& job) {
  if (prepared.Remove(job)) GamePerformance::Increment("world.metadata_removed");
}

}  // namespace orvessa
