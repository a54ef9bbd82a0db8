#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/render/mesh.h"
#include "engine/scene/component.h"
#include "world/packs/region_pack_files.h"

namespace orvessa {

// A region that was built from its pack: an anchor for each cell below the component's object. It owns their meshes,
// textures and materials. Main thread.
class RegionPackWorld : public Component {
 public:
  using Progress = std::function<void(const std::string& status)>;

  // `root` is the folder of the content. None when the region has no pack there; DataError for a bad manifest.
  static Task<std::optional<RegionPackManifest>> TryReadManifest(std::string root, std::string regionFolder,
                                                                 CancelToken token);
  // "maps/JOB/FOLDER", when exactly one folder of that job has a pack.
  static std::optional<std::string> FindSideLoadedFolder(const std::string& root, const std::string& jobId);
  // Adds the component to `regionRoot` and builds the pack there. A failure leaves nothing behind.
  static Task<Ref<RegionPackWorld>> Load(Ref<SceneObject> regionRoot, std::string root, RegionPackManifest manifest,
                                         CancelToken token, Progress progress = {});
  static int Workers();
  // One line for the log.
  static std::string MemorySummary();

  // Returns null for a cell that does not exist, or whose anchor is gone.
  SceneObject* TryCell(std::string_view id) const;
  // Sorted by name.
  std::vector<std::string> CellIDs() const;
  // Destroys meshes, textures and materials until the deadline, in Nanoseconds(). True when none is left.
  bool ReleaseSome(std::int64_t deadline);

  void OnDestroy() override;

 private:
  friend class PackBuilder;

  Task<> LoadCore(std::string root, RegionPackManifest manifest, CancelToken token, Progress progress);

  std::vector<Owned<Mesh>> meshes;
  std::vector<Owned<Object>> resources;
  std::map<std::string, Ref<SceneObject>, std::less<>> cells;
};

}  // namespace orvessa
