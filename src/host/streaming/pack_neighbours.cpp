/*
 * Builds neighbouring regions from packs and swaps each finished one in for the neighbour streamed
 * in chunks. PreloadPackNeighbours picks the candidates and starts their loads together;
 * LoadPackNeighbour turns a failure into `false`, so that one bad pack does not stop the others.
 * `generation` ties the loads to the current world: AbandonPackNeighbours replaces it, and older
 * loads then leave the bookkeeping alone.
 */
#include "host/streaming/pack_neighbours.h"

#include "content/delivery/content_delivery_session.h"
#include "measure/lap_timer.h"
#include "runtime/log.h"
#include "world/packs/region_pack_world.h"
#include "world/streaming/region_planner.h"

namespace orvessa {

Task<> PackNeighbours::BuildNeighbours(Vec3 position, std::string after) {
  const CancelToken token = generation.Token();
  co_await NextFrame(token);
  const std::int64_t started = Nanoseconds();
  const int built = co_await PreloadPackNeighbours(position, std::numeric_limits<double>::infinity(), token);
  if (built > 0)
    LogInfo("OVWorldRegion neighbours after ", after, ": ", built, " in ", MillisecondsSince(started), " ms");
}

// Skips tiles that are too far, the main region, neighbours that already have a pack, and jobs
// that are still loading. The loads stop on the caller's token or on that of the generation.
Task<int> PackNeighbours::PreloadPackNeighbours(Vec3 position, double nearUnits, CancelToken token) {
  if (!stream.host.networkWorld || !stream.host.usesGameDelivery || !stream.main) co_return 0;
  const CancelSource either(token, generation.Token());
  std::vector<Task<bool>> loads;
  for (const auto& [tile, job] : index.NeighboursOf(position)) {
    const SharedRegion open = stream.FindNeighbour(job);
    if (tile.WidestGap(position) > nearUnits || job == stream.main->job || (open && open->pack)) continue;
    if (!stream.packNeighboursLoading.contains(job)) loads.push_back(LoadPackNeighbour(job, either.Token()));
  }
  int built = 0;
  for (const Task<bool>& load : loads) built += co_await load;
  co_return built;
}

void PackNeighbours::AbandonPackNeighbours() {
  // The map is emptied and a fresh generation is in place before the old one is cancelled, so
  // loads that unwind cannot erase entries made after this call.
  stream.packNeighboursLoading.clear();
  std::exchange(generation, {}).Cancel();
}

Task<bool> PackNeighbours::LoadPackNeighbour(std::string job, CancelToken token) {
  const CancelSource startedIn = generation;
  const SharedRegion region = stream.CreateRegion(job, "PackRegion-" + job);
  // The entry marks the job as loading, which prevents a second load. Its value turns true once a
  // pack folder has been found.
  stream.packNeighboursLoading[job] = false;
  bool built = false;
  try {
    built = co_await BuildPackNeighbour(region, token);
  } catch (const std::exception& error) {
    if (!token.IsCancelled()) LogWarning("OVRegionPack neighbour ", job, " kept chunk streaming: ", error.what());
  }
  if (startedIn == generation) stream.packNeighboursLoading.erase(job);
  // Until it is built, the region is not in stream.neighbours, so it has to be closed here.
  if (!built) stream.CloseRegion(*region);
  co_return built;
}

Task<bool> PackNeighbours::BuildPackNeighbour(SharedRegion region, CancelToken token) {
  const std::string& job = region->job;
  const RegionFiles files = co_await index.FilesOf(job, token);
  std::optional<std::string> folder = RegionPackWorld::FindSideLoadedFolder(region->session->Root(), job);
  if (!folder) folder = files.ServerPackFolder();
  if (!folder) co_return false;
  // Looked up again, because AbandonPackNeighbours may have emptied the map during the await;
  // indexing would add the entry anew.
  if (const auto loading = stream.packNeighboursLoading.find(job); loading != stream.packNeighboursLoading.end())
    loading->second = true;
  if (!files.Index() || files.Folder() != *folder)
    throw DataError("Side-loaded pack is not for the current region version");

  region->planner = co_await metadata.OpenAdjacentNetworkMetadata(job, token);
  region->catalog = region->planner->Catalog();
  co_await packs.LoadRegionPack(region, files, token, {});
  token.ThrowIfCancelled();
  // The player may have walked in over its chunks meanwhile.
  if (!region->pack || !stream.IsLive(*region) || stream.main->job == job) co_return false;

  region->streamer->Update(region->pack->CellIDs(), token).Wait();  // the cells are already built: this does not block
  // The neighbour streamed in chunks gives way only now, when its replacement is complete, so a
  // failed build leaves it in place.
  neighbours.Remove(stream.FindNeighbour(job));
  region->ready = true;
  stream.neighbours[job] = region;
  co_return true;
}

}  // namespace orvessa
