/*
 * Gets a prebuilt pack for a region, builds it, and lets the streamer hand out its cells in place
 * of separately loaded chunks. LoadRegionPack first downloads the pack if the job offers one, and
 * then looks for a manifest under the session's root. A pack copied there by ImportDevPacks is
 * therefore found in the same way as a downloaded one. Without a manifest the region is left
 * without pack and streamer, and the caller has to choose another form.
 */
#include "host/loading/region_packs.h"

#include "content/cache/cache_files.h"
#include "content/delivery/content_delivery_session.h"
#include "measure/game_performance.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "world/packs/region_pack_world.h"

namespace orvessa {
namespace {

constexpr const char* NoSession = "no world session yet";

// Lease on a cell. It releases nothing, since the pack owns the objects.
class PackCell final : public StreamLease {
 public:
  explicit PackCell(SceneObject& anchor) : anchor(anchor) {}
  void Publish() override {
    // The cell was built together with the pack, so publishing only has to switch it on.
    anchor->SetActive(true);
    GamePerformance::Increment("world.chunks_published");
  }

 private:
  const Ref<SceneObject> anchor;
};

Task<RegionChunkStreamer::Lease> LeaseCell(Ref<RegionPackWorld> pack, std::string id, CancelToken token) {
  token.ThrowIfCancelled();
  // A pack that is gone and an id that it does not contain end in the same error.
  SceneObject* anchor = pack ? pack->TryCell(id) : nullptr;
  if (!anchor) throw DataError(L::T("Часть региона отсутствует в пакете карты"));
  co_return std::make_unique<PackCell>(*anchor);
}

// Returns all folders maps/JOB/REGION/pack.
std::vector<FilePath> PackFoldersIn(const FilePath& maps) {
  std::vector<FilePath> packs;
  for (const FileInfo& job : ListFolder(maps))
    if (job.folder)
      for (const FileInfo& region : ListFolder(job.path))
        if (const auto pack = region.folder ? InfoOf(region.path / "pack") : std::nullopt; pack && pack->folder)
          packs.push_back(pack->path);
  return packs;
}

}  // namespace

Task<> RegionPacks::LoadRegionPack(SharedRegion region, RegionFiles files, CancelToken token,
                                   WorldHost::PhaseSink progress) {
  // Returning with region->pack unset is no failure: RegionLoader then streams chunks instead.
  if (!region->session || !stream.host.networkWorld) co_return;
  co_await EnsureServerPack(region, files, token, progress);
  const FilePath root = region->session->Root();
  const auto manifest = co_await RegionPackWorld::TryReadManifest(root, files.Folder(), token);
  if (!manifest) co_return;
  LogInfo("OVRegionPack using side-loaded pack for ", region->job);
  region->pack = co_await RegionPackWorld::Load(region->root, root, *manifest, token, progress);
  // The region may have been closed while the pack was being built. The pack is already stored in
  // the region at this point, but no streamer is added.
  if (token.IsCancelled() || !stream.IsLive(*region)) throw CancelledError(token);
  // Both callbacks hold their own reference to the pack and cope with a null one: a lease then
  // fails, and the list of cells is empty.
  region->streamer = std::make_unique<RegionChunkStreamer>(
      std::bind_front(LeaseCell, region->pack), [pack = region->pack] { return pack ? pack->CellIDs() : ChunkIds(); });
}

Task<> RegionPacks::EnsureServerPack(SharedRegion region, RegionFiles files, CancelToken token,
                                     WorldHost::PhaseSink progress) {
  const std::string folder = files.Folder();
  // Only a pack that the job lists for this very folder is downloaded. Otherwise whatever already
  // lies there is used.
  if (files.ServerPackFolder() != folder) co_return;
  // Verifies the files again, however recently this was done, so that a damaged pack is downloaded again.
  for (const char* file : {RegionFiles::PackContainer, RegionFiles::PackManifest})
    ChunkedFileAssembler::ForgetEnsured(region->session->Root() / (folder + file));
  // Lives as long as this coroutine. The callback holds it weakly, so a report that reaches the
  // main thread after the download has ended or failed is dropped and cannot overwrite a later
  // message.
  const auto running = std::make_shared<char>();
  const auto show = [progress, still = std::weak_ptr(running)](ContentFileProgress now) {
    if (!progress || still.expired() || now.readyBytes >= now.totalBytes) return;
    // Whole mebibytes, rounded down: 3.7 of 12.9 shows as 3 of 12. A total below one is shown as
    // 1, so the text never says "of 0".
    progress(L::F("Загрузка карты региона: {0} из {1} МБ", now.readyBytes / Mebibyte,
                  std::max<std::int64_t>(1, now.totalBytes / Mebibyte)));
  };
  const std::int64_t started = Nanoseconds();
  co_await region->session->EnsureFile(region->job, folder + RegionFiles::PackContainer, token,
                                       MainThread::Forward(show));
  // The manifest comes last, because it marks the pack as complete.
  co_await region->session->EnsureFile(region->job, folder + RegionFiles::PackManifest, token);
  // Reached only on success, so failed and cancelled downloads are not counted.
  GamePerformance::AddTicks("World.ServerPackEnsure", Nanoseconds() - started);
}

// ---- For developers

std::string RegionPacks::ImportDevPacks() const {
  if (!stream.Session()) return NoSession;
  const FilePath maps = devPackSource / "maps";
  if (!InfoOf(maps)) return "nothing pushed to " + maps.string();
  std::int64_t count = 0, bytes = 0;
  std::string regions;
  for (const FilePath& pack : PackFoldersIn(maps)) {
    // Keeps the path below the source folder: dev-packs/maps/JOB/REGION/pack becomes
    // maps/JOB/REGION/pack under the session's root.
    const FilePath target = stream.Session()->Root() / pack.lexically_relative(devPackSource);
    MakeFolders(target);
    for (const FileInfo& file : ListFolder(pack)) {
      if (file.folder) continue;
      CopyFile(file.path, target / file.path.filename());
      // The marker belongs to the bytes that were there before, and must not vouch for the copy
      // that has just replaced them.
      DeleteFile(WithSuffix(target / file.path.filename(), ".verified"));
      ++count;
      bytes += file.size;
    }
    // Two levels above the pack is the JOB folder, so a job with two packs is named twice.
    regions += ' ' + pack.parent_path().parent_path().filename().string();
  }
  return Concat("imported files=", count, " MB=", bytes / Mebibyte, " regions:", regions);
}

std::string RegionPacks::ClearDevPacks() const {
  if (!stream.Session()) return NoSession;
  const FilePath maps = stream.Session()->Root() / "maps";
  if (!InfoOf(maps)) return "no maps";
  // The list is complete before the first deletion, so no folder is removed while it is being
  // listed.
  const std::vector<FilePath> packs = PackFoldersIn(maps);
  for (const FilePath& pack : packs) DeleteTree(pack);
  return Concat("removed packs=", packs.size());
}

}  // namespace orvessa
