/*
 * Brings up the main region and picks the form in which its content arrives. LoadRegion puts a new
 * region into stream.main, reads its files and index, and loads all chunks at once if the job has
 * no streaming manifest. Otherwise it opens the catalog, tries a pack, and falls back to a chunk
 * streamer. The main region can change during any wait, so the steps check again before they go
 * on.
 */
#include "host/loading/region_loader.h"

#include "protocol/localization.h"
#include "runtime/demand.h"
#include "runtime/json.h"
#include "world/ground/world_surface_chunk.h"
#include "world/streaming/region_planner.h"

namespace orvessa {
namespace {

constexpr double FirstChoiceSeconds = 0.1;

}  // namespace

// The comparison catches a newer load that has replaced this region even though this token was
// never cancelled.
void RegionLoader::RequireMain(const SharedRegion& region, const CancelToken& token) const {
  if (token.IsCancelled() || region != stream.main) throw CancelledError(token);
}

Task<> RegionLoader::LoadRegion(std::string job, CancelToken token, WorldHost::PhaseSink progress) {
  const SharedRegion region = stream.main = stream.CreateRegion(job, "ConvertedRegion");
  stream.cameraTarget = SceneObject::Create("RegionCameraTarget", region->root.Get());
  const RegionFiles files = co_await with.index.FilesOf(job, token);
  const Snapshot<Region> index = co_await with.index.ReadRegion(job, token);
  RequireMain(region, token);
  stream.cameraTarget->SetPosition(index->GetSourceBounds().GetEngineCenter());
  if (!files.Find(files.Folder() + RegionStreamingManifest::FileSuffix))
    co_return co_await LoadWhole(region, files, index, token, progress);

  co_await OpenCatalog(region, files, token);
  RequireMain(region, token);
  co_await with.packs.LoadRegionPack(region, files, token, progress);
  RequireMain(region, token);
  // A pack has already installed a streamer for its own cells, which a second one would replace.
  if (!region->pack) with.chunks.CreateStreamer(region);
  work.ChooseAfter(FirstChoiceSeconds);
}

Task<> RegionLoader::OpenCatalog(SharedRegion region, RegionFiles files, CancelToken token) {
  // With game delivery the planner supplies the catalog and stays with the region; otherwise the
  // catalog is built here from the manifest.
  if (stream.host.usesGameDelivery) {
    region->planner = co_await with.metadata.OpenPlanner(region->job, files.RequireIndex().path, token);
    region->catalog = region->planner->Catalog();
    co_return;
  }
  // Dereferenced without a check, because LoadRegion comes here only after it has found this same
  // file.
  const Output chunks = *files.Find(files.Folder() + RegionStreamingManifest::FileSuffix);
  const Bytes text = co_await with.index.Read(files.job, chunks, token);
  region->catalog = std::make_shared<const RegionStreamingCatalog>(FromJson<RegionStreamingManifest>(AsText(text)),
                                                                   files.RequireIndex(), files.outputs);
}

Task<> RegionLoader::LoadWhole(SharedRegion region, RegionFiles files, Snapshot<Region> index, CancelToken token,
                               WorldHost::PhaseSink progress) {
  for (const Region::Chunk& chunk : index->chunks) {
    // Checked for each chunk, so that a replaced region stops at the next chunk instead of loading
    // to the end.
    RequireMain(region, token);
    if (progress) progress(Concat(L::T("Загрузка части карты "), chunk.id, "…"));
    const Output* geometry = files.Find(files.Folder() + '/' + chunk.file);
    if (!geometry) throw DataError(L::T("Часть региона отсутствует в проверенном задании"));
    Demand(chunk.origin.size() == 3, "Invalid stream bounds");
    const Ref<SceneObject> anchor = SceneObject::Create(chunk.id, region->root.Get());
    // The X axis is mirrored between the stored origin and the scene: (10, 2, 5) is placed at
    // (-10, 2, 5).
    anchor->SetLocalPosition({-chunk.origin[0], chunk.origin[1], chunk.origin[2]});
    region->imports.push_back(
        co_await with.geometry.LoadGeometry(region->session, files.job, *geometry, anchor, token));
    co_await WorldSurfaceChunk::Build(anchor, token);
  }
}

}  // namespace orvessa
