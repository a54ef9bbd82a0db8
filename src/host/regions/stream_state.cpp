/*
 * Looks up, creates and closes the regions of the scene, and adds up what they hold. CreateRegion
 * ties a region to the current session, so IsLive turns false when the session changes.
 * CloseRegion marks the region at once but leaves its objects to the teardown, so holders of a
 * share must ask IsLive.
 */
#include "host/regions/stream_state.h"

#include <utility>

#include "measure/game_performance.h"
#include "world/packs/region_pack_world.h"

namespace orvessa {

std::vector<SharedRegion> StreamState::AllRegions() const {
  std::vector<SharedRegion> all;
  if (main) all.push_back(main);
  for (const auto& [job, region] : neighbours) all.push_back(region);
  return all;
}

SharedRegion StreamState::FindNeighbour(const std::string& job) const {
  const auto found = neighbours.find(job);
  return found == neighbours.end() ? nullptr : found->second;
}

bool StreamState::WithinLimits(ResidencyLimits limits) const {
  int chunks = 0;
  std::int64_t bytes = 0;
  for (const SharedRegion& region : AllRegions()) {
    if (region->pack) continue;
    chunks += region->ResidentCount();
    bytes += region->fileCost;
  }
  return limits.Allows(chunks, bytes);
}

SharedRegion StreamState::CreateRegion(std::string job, std::string name) const {
  return std::make_shared<LoadedRegion>(LoadedRegion{std::move(job), Session(), SceneObject::Create(std::move(name))});
}

void StreamState::CloseRegion(LoadedRegion& region) {
  if (std::exchange(region.closed, true)) return;
  region.ready = false;
  // Counted before the streamer is closed, while its chunks are still there.
  if (region.ResidentCount() > 0) residencyReleased = true;
  auto closing = GamePerformance::Measure("World.CloseAdjacent.Streamer");
  if (region.streamer) region.streamer->Close();
  closing.Dispose();
  const auto retiring = GamePerformance::Measure("World.CloseAdjacent.Retire");
  // The last callback owns the imports, which keeps them alive until the teardown drops it.
  // Without a pack, releaseSome reports at once that nothing is left to release.
  teardown->Retire(
      {.root = region.root,
       .hideNow = true,  // the same place may be entered again before the objects are destroyed
       .releaseSome = [pack = region.pack](std::int64_t deadline) { return !pack || pack->ReleaseSome(deadline); },
       .done = [kept = std::move(region.imports)] {}});
}

}  // namespace orvessa
