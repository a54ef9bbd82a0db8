/*
 * Locates a region's pack, builds it below a scene object and gives its resources back.
 * TryReadManifest yields the manifest that Load needs; Load adds the component, and LoadCore reads
 * the file on a worker before a PackBuilder fills the component. Later, ReleaseSome frees the
 * resources in portions, and OnDestroy frees whatever is left.
 */
#include "world/packs/region_pack_world.h"

#include <algorithm>

#include "content/local/local_asset_reader.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/render/frame/stage.h"
#include "engine/scene/scene.h"
#include "measure/game_performance.h"
#include "protocol/localization.h"
#include "world/packs/pack_builder.h"

namespace orvessa {
namespace {

std::string ManifestPath(std::string_view regionFolder) {
  return Concat(regionFolder, RegionPackManifest::PackFolder, RegionPackManifest::ManifestName);
}

}  // namespace

// The strings are taken by value because the coroutine uses them after it has been suspended, when
// a caller's references might dangle.
Task<std::optional<RegionPackManifest>> RegionPackWorld::TryReadManifest(std::string root, std::string regionFolder,
                                                                         CancelToken token) {
  const std::string path = ManifestPath(regionFolder);
  if (root.empty() || regionFolder.empty() || !InfoOf(FilePath(root) / path)) co_return std::nullopt;
  const Bytes file =
      co_await LocalAssetReader::Read(root, path, RegionPackManifest::MaximumManifestBytes, false, token);
  co_return RegionPackManifest::Parse(file, regionFolder);
}

std::optional<std::string> RegionPackWorld::FindSideLoadedFolder(const std::string& root, const std::string& jobId) {
  // Without slashes and dots the id can name just one folder directly below "maps"; "a/b" and ".."
  // give none.
  if (root.empty() || jobId.empty() || jobId.find_first_of("/\\.") != jobId.npos) return {};
  const std::string job = "maps/" + jobId;
  const std::optional<FileInfo> info = InfoOf(FilePath(root) / job);
  if (!info || !info->folder) return {};
  std::optional<std::string> found;
  for (const FileInfo& entry : ListFolder(info->path)) {
    const std::string folder = job + "/" + entry.path.filename().string();
    if (!entry.folder || !InfoOf(FilePath(root) / ManifestPath(folder))) continue;
    // A second folder with a pack makes the choice ambiguous, so the answer is none, not the first
    // one found.
    if (found) return {};
    found = folder;
  }
  return found;
}

Task<Ref<RegionPackWorld>> RegionPackWorld::Load(Ref<SceneObject> regionRoot, std::string root,
                                                 RegionPackManifest manifest, CancelToken token, Progress progress) {
  const Ref<RegionPackWorld> world = regionRoot->Add<RegionPackWorld>();
  try {
    co_await world->LoadCore(std::move(root), std::move(manifest), token, std::move(progress));
  } catch (...) {
    // The component can have been destroyed during the wait, which leaves the Ref null.
    if (world) {
      // The anchors are objects of their own and would outlive the component. The exchange empties
      // the map first, so no lookup finds an anchor that is being destroyed.
      for (const auto& [id, anchor] : std::exchange(world->cells, {})) Destroy(anchor);
      Destroy(world);
    }
    throw;
  }
  co_return world;
}

Task<> RegionPackWorld::LoadCore(std::string root, RegionPackManifest manifest, CancelToken token, Progress progress) {
  const std::int64_t began = Nanoseconds();
  if (progress) progress(L::T("Чтение карты…"));
  // A copy, since the worker's lambda needs an entry that does not depend on this coroutine's
  // manifest.
  const RegionPackFile file = manifest.PackFile(RegionPackManifest::RegionFileName);
  PackMaterials::RequireSupport();
  ReadRegionPack read = co_await RunOnWorker([root, file, token] { return ReadRegion(root, file, token); }, token);
  PackBuilder builder(*this, std::move(read), token, std::move(progress));
  co_await builder.Build(manifest.regionPath, began);
}

// Leaves two processors free within the limits: 2 workers for up to 4 processors, 3 for 5, and 4
// for 6 or more.
int RegionPackWorld::Workers() { return std::clamp(Engine::Current().device.facts.processors - 2, 2, 4); }

std::string RegionPackWorld::MemorySummary() {
  constexpr int MebibyteShift = 20;
  std::vector<RegionPackWorld*> packs;
  Engine::Current().scene.Collect(packs, Include::Everything);
  const Holdings& held = Stage::Current().holdings;
  return Concat("OVMemory allocated=", GamePerformance::HeapUsed() >> MebibyteShift,
                "MB gfx=", (held.textureBytes + held.meshBytes + held.targetBytes) >> MebibyteShift,
                "MB packs=", packs.size(), " meshes=", held.meshes, " arrays=", held.arrays,
                " textures=", held.textures, " materials=", held.materials,
                " surfaces=", WorldSurfaceChunk::Active().size());
}

SceneObject* RegionPackWorld::TryCell(std::string_view id) const {
  const auto found = cells.find(id);
  return found == cells.end() ? nullptr : found->second.Get();
}

std::vector<std::string> RegionPackWorld::CellIDs() const {
  std::vector<std::string> ids;
  for (const auto& [id, anchor] : cells) ids.push_back(id);
  return ids;
}

// Meshes go first, and resources start only when no mesh is left. The clock is read after each
// removal, so even a call with an expired deadline makes progress. The cells stay available until
// both lists are empty; clearing them drops the references but does not destroy the anchors.
bool RegionPackWorld::ReleaseSome(std::int64_t deadline) {
  const auto release = [&](auto& list) {
    while (!list.empty()) {
      list.pop_back();
      if (Nanoseconds() >= deadline) break;
    }
    return list.empty();
  };
  if (!release(meshes) || !release(resources)) return false;
  cells.clear();
  return true;
}

// A deadline that is never reached makes one call release everything.
void RegionPackWorld::OnDestroy() { ReleaseSome(std::numeric_limits<std::int64_t>::max()); }

}  // namespace orvessa
