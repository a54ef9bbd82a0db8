/*
 * Builds the main region in the scene, streams its chunks and takes it down again. LoadRegion
 * publishes the region before its first wait, so later steps can compare against
 * world.regions.main and stop once it was replaced. The job's files decide between loading the
 * chunks at once and opening a catalogue for a pack or a streamer. UnloadRegion cancels the
 * surrounding work first, then passes the region to CloseRegion, which leaves its objects to the
 * teardown.
 */
#include "host/regions/region_loader.h"

#include "host/geometry/geometry_import.h"
#include "host/host_world.h"
#include "measure/game_performance.h"
#include "protocol/failure_text.h"
#include "protocol/localization.h"
#include "runtime/json.h"
#include "world/ground/world_surface_chunk.h"
#include "world/packs/region_pack_world.h"
#include "world/streaming/world_streaming_window.h"

namespace orvessa {
namespace {

constexpr float FarthestStreamedView = 180;
constexpr double FirstChoiceSeconds = 0.1;

}  // namespace

SharedRegion RegionLoader::CreateRegion(std::string job, std::string name) const {
  return std::make_shared<LoadedRegion>(
      LoadedRegion{std::move(job), world.Session(), SceneObject::Create(std::move(name))});
}

void RegionLoader::RequireMain(const SharedRegion& region, const CancelToken& token) const {
  // A live token is not enough: the region may have been unloaded or replaced during a wait. That
  // counts as a cancellation too, not as a failed load.
  if (token.IsCancelled() || region != world.regions.main) throw CancelledError(token);
}

Task<> RegionLoader::LoadRegion(std::string job, CancelToken token, WorldHost::PhaseSink progress) {
  RegionState& regions = world.regions;
  // Set before the first wait, so that an unload during loading finds this region and closes it.
  const SharedRegion region = regions.main = CreateRegion(job, "ConvertedRegion");
  regions.cameraTarget = SceneObject::Create("RegionCameraTarget", region->root.Get());
  const RegionFiles files = co_await world.index.FilesOf(job, token);
  const Snapshot<Region> index = co_await world.index.ReadRegion(job, token);
  RequireMain(region, token);
  regions.cameraTarget->SetPosition(index->GetSourceBounds().GetEngineCenter());
  regions.inspectionDistance = index->GetSourceBounds().GetInspectionDistance();
  // Without a streaming manifest there is no catalogue to choose chunks from, so they are all
  // loaded now and no streamer is made.
  if (!files.Find(files.Folder() + RegionStreamingManifest::FileSuffix))
    co_return co_await LoadWhole(region, files, index, token, progress);

  // A distance of 500 becomes 180, while one of 90 stays.
  regions.inspectionDistance = std::min(regions.inspectionDistance, FarthestStreamedView);
  co_await OpenCatalog(region, files, token);
  RequireMain(region, token);
  co_await world.packs.LoadRegionPack(region, files, token, progress);
  RequireMain(region, token);
  // The streamer needs the catalogue opened above, and is made only when the pack step left the
  // region without a pack.
  if (!region->pack) world.chunks.CreateStreamer(region);
  world.stream.nextUpdate = world.Now() + FirstChoiceSeconds;
}

Task<> RegionLoader::OpenCatalog(SharedRegion region, RegionFiles files, CancelToken token) {
  if (world.host.usesGameDelivery) {
    region->window = co_await world.metadata.OpenNetworkWindow(region->job, files.RequireIndex().path, token);
    region->catalog = region->window->Catalog();
    co_return;
  }
  // The pointer is not tested because LoadRegion takes the other path when the manifest is absent;
  // a new caller has to ensure the same.
  const Output chunks = *files.Find(files.Folder() + RegionStreamingManifest::FileSuffix);
  const Bytes text = co_await world.index.Read(files.job, chunks, token);
  region->catalog = std::make_shared<const RegionStreamingCatalog>(FromJson<RegionStreamingManifest>(AsText(text)),
                                                                   files.RequireIndex(), files.outputs);
}

Task<> RegionLoader::LoadWhole(SharedRegion region, RegionFiles files, Snapshot<Region> index, CancelToken token,
                               WorldHost::PhaseSink progress) {
  for (const Region::Chunk& chunk : index->chunks) {
    // Tested for each chunk, because the waits of the previous one leave time for an unload.
    RequireMain(region, token);
    if (progress) progress(Concat(L::T("Загрузка части карты "), chunk.id, "…"));
    const Output* geometry = files.Find(files.Folder() + '/' + chunk.file);
    if (!geometry) throw DataError(L::T("Часть региона отсутствует в проверенном задании"));
    Demand(chunk.origin.size() == 3, "Invalid stream bounds");
    const Ref<SceneObject> anchor = SceneObject::Create(chunk.id, region->root.Get());
    // X changes its sign on the way into the engine's space: an origin of 10, 2, 5 puts the anchor
    // at -10, 2, 5.
    anchor->SetLocalPosition({-chunk.origin[0], chunk.origin[1], chunk.origin[2]});
    region->imports.push_back(
        co_await world.geometry.LoadGeometry(region->session, files.job, *geometry, anchor, token));
    co_await WorldSurfaceChunk::Build(anchor, token);
  }
}

void RegionLoader::UnloadRegion() {
  const auto scope = GamePerformance::Measure("World.UnloadRegion");
  // Raised while the region is still in place, so that listeners can look at it.
  if (world.regions.main) {
    GamePerformance::Increment("world.region_unloads");
    world.RegionUnloading.Raise();
  }
  world.neighbours.CancelAdjacentNetworkWindow();
  world.primary.CancelNetworkWindowWork("UnloadRegion");
  world.interest.ForgetView();
  world.visibility.Forget();
  world.stream.ForgetRegion();
  // The state is emptied before the region is closed. A load that resumes later no longer finds
  // its region as the main one, and RequireMain ends it.
  if (const SharedRegion main = std::exchange(world.regions, {}).main) CloseRegion(*main);
}

void RegionLoader::CloseRegion(LoadedRegion& region) const {
  // Closing again does nothing; otherwise the root would be retired twice, the second time without
  // its imports.
  if (std::exchange(region.closed, true)) return;
  region.ready = false;
  if (region.ResidentCount() > 0) world.stream.residencyReleased = true;
  auto closing = GamePerformance::Measure("World.CloseAdjacent.Streamer");
  if (region.streamer) region.streamer->Close();
  closing.Dispose();
  const auto retiring = GamePerformance::Measure("World.CloseAdjacent.Retire");
  world.teardown->Retire(
      {.root = region.root,
       .hideNow = true,  // the same place may be entered again before it has gone
       .releaseSome = [pack = region.pack](std::int64_t deadline) { return !pack || pack->ReleaseSome(deadline); },
       .done = [kept = std::move(region.imports)] {}});
}

Task<> RegionLoader::StreamRegion(ChunkIds desired) {
  const HostOperation operation(world.host);
  // This share keeps the region alive during the wait and shows afterwards whether it is still the
  // main one. The caller must have a main region with a streamer.
  const SharedRegion region = world.regions.main;
  region->desired = desired;
  try {
    co_await region->streamer->Update(desired, world.host.lifetime.Token());
    // The result of a replaced region must neither reset the retry count nor overwrite the status
    // of its successor.
    if (region != world.regions.main) co_return;
    world.stream.recoveries = 0;
    world.host.status =
        L::F("Обзор мира · загружено {0}/{1} частей", region->ResidentCount(), region->catalog->Count());
  } catch (const CancelledError&) {
    // A newer choice has taken over.
  } catch (const std::exception& error) {
    if (region == world.regions.main)
      world.coverage.Fail(L::T("Ошибка загрузки части мира: ") + FailureText(error), error);
  }
}

}  // namespace orvessa
