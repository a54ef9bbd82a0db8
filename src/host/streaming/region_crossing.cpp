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
  if (!world.Streams() || world.Opening() || world.stream.failed) return false;
  if (!TryPromoteAdjacentNetworkWorld(position)) return false;
  world.neighbours.RecordNetworkStreamPosition(position);
  GamePerformance::Increment("world.seamless_crossings");
  LogInfo("OVWorldRegion seamless crossing to ", world.regions.main->job, world.regions.main->pack ? " (pack)" : "");
  BuildNeighbours(position, "crossing").Detach();
  return true;
}

bool RegionCrossing::TryPromoteAdjacentNetworkWorld(Vec3 position) {
  const LoadedRegion* next = world.neighbours.Serving(position);
  if (!next || !world.regions.main || !world.ground.TryOwnedNetworkGround(*next, position)) return false;
  const std::optional<int> place = world.host.content.regions.jobs.IndexOf(next->job);
  if (!place) return false;
  world.requests.CancelAdjacentNetworkRequest();
  world.primary.CancelNetworkWindowWork("TryPromoteAdjacentNetworkWorld");

  StreamState& stream = world.stream;
  const SharedRegion left = std::exchange(world.regions.main, stream.neighbours.extract(next->job).mapped());
  left->ready = true;
  left->viewInterest.reset();
  stream.neighbours[left->job] = left;
  if (world.regions.cameraTarget) world.regions.cameraTarget->SetParent(next->root.Get());
  world.host.selectedRegion = *place;
  stream.coverage.reset();
  stream.PlanAgainAtOnce();
  return true;
}

bool RegionCrossing::HoldRegionCrossing(Vec3 position) const {
  const std::optional<WorldTile> tile = world.Streams() ? WorldTile::OfJob(world.regions.main->job) : std::nullopt;
  return tile && tile->WidestGap(position) < CrossingHoldUnits && world.ground.NetworkGroundReady(position);
}

// ---- Packs

Task<> RegionCrossing::BuildNeighbours(Vec3 position, std::string after) {
  const CancelToken token = generation.Token();
  co_await NextFrame(token);
  const std::int64_t started = Nanoseconds();
  const int built = co_await PreloadPackNeighbours(position, std::numeric_limits<double>::infinity(), token);
  if (built > 0)
    LogInfo("OVWorldRegion neighbours after ", after, ": ", built, " in ", MillisecondsSince(started), " ms");
}

Task<int> RegionCrossing::PreloadPackNeighbours(Vec3 position, double nearUnits, CancelToken token) {
  if (!world.host.networkWorld || !world.host.usesGameDelivery || !world.regions.main) co_return 0;
  const CancelSource either(token, generation.Token());
  std::vector<Task<bool>> loads;
  for (const auto& [tile, job] : world.index.NeighboursOf(position)) {
    const SharedRegion open = world.neighbours.FindAdjacentNetworkWindow(job);
    if (tile.WidestGap(position) > nearUnits || job == world.regions.main->job || (open && open->pack)) continue;
    if (!packNeighboursLoading.contains(job)) loads.push_back(LoadPackNeighbour(job, either.Token()));
  }
  int built = 0;
  for (const Task<bool>& load : loads) built += co_await load;
  co_return built;
}

void RegionCrossing::AbandonPackNeighbours() {
  packNeighboursLoading.clear();
  std::exchange(generation, {}).Cancel();
}

Task<bool> RegionCrossing::LoadPackNeighbour(std::string job, CancelToken token) {
  const CancelSource startedIn = generation;
  const SharedRegion region = world.loader.CreateRegion(job, "PackRegion-" + job);
  packNeighboursLoading[job] = false;
  bool built = false;
  try {
    built = co_await BuildPackNeighbour(region, token);
  } catch (const std::exception& error) {
    if (!token.IsCancelled()) LogWarning("OVRegionPack neighbour ", job, " kept chunk streaming: ", error.what());
  }
  if (startedIn == generation) packNeighboursLoading.erase(job);
  if (!built) world.loader.CloseRegion(*region);
  co_return built;
}

Task<bool> RegionCrossing::BuildPackNeighbour(SharedRegion region, CancelToken token) {
  const std::string& job = region->job;
  const RegionFiles files = co_await world.index.FilesOf(job, token);
  std::optional<std::string> folder = RegionPackWorld::FindSideLoadedFolder(region->session->Root(), job);
  if (!folder) folder = files.ServerPackFolder();
  if (!folder) co_return false;
  if (const auto loading = packNeighboursLoading.find(job); loading != packNeighboursLoading.end())
    loading->second = true;
  if (!files.Index() || files.Folder() != *folder)
    throw DataError("Side-loaded pack is not for the current region version");

  region->window = co_await world.metadata.OpenAdjacentNetworkMetadata(job, token);
  region->catalog = region->window->Catalog();
  co_await world.packs.LoadRegionPack(region, files, token, {});
  token.ThrowIfCancelled();
  // The player may have walked in over its chunks meanwhile.
  if (!region->pack || !world.IsLive(*region) || world.regions.main->job == job) co_return false;

  world.packs.PublishPackRegion(region, token, {}).Wait();  // its cells are built: nothing waits
  world.neighbours.RemoveAdjacentNetworkWindow(world.neighbours.FindAdjacentNetworkWindow(job));
  region->ready = true;
  world.stream.neighbours[job] = region;
  co_return true;
}

}  // namespace orvessa
