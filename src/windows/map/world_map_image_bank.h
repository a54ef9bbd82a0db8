#pragma once

#include <functional>
#include <map>
#include <memory>

#include "content/release/side_release.h"
#include "engine/render/texture.h"
#include "settings/base.h"
#include "windows/map/world_map_image_manifest.h"

namespace orvessa {

// The texture exists for as long as a view holds this pointer.
using SharedMapTexture = std::shared_ptr<const Owned<Texture>>;

// The images of the maps. They are a signed release of their own, and are downloaded when a view needs one.
class WorldMapImageBank final : public MainTasks {
 public:
  ~WorldMapImageBank();

  // Opens the bank, once. Load waits for that.
  void RequestWorldMapImages(const Uri& origin, const AssetReleaseKey& key, const FilePath& dataFolder,
                             const std::shared_ptr<HttpTransport>& network);
  // Lets the next request open the bank again, if it did not open or has only data that was stored on the device.
  void TryAgain();
  // Returns the image named by the last segment of `resource`. Returns null, and logs a warning, if it is not
  // available.
  Task<SharedMapTexture> Load(std::string resource);

 private:
  Task<> Open(SideReleaseOptions options);
  Task<SharedMapTexture> Upload(WorldMapImageEntry entry, Bytes blocks);

  CancelSource lifetime;
  bool requested = false;
  TaskSource<> ready;
  std::shared_ptr<SideRelease> release;
  std::vector<WorldMapImageEntry> entries;
  std::map<std::string, SharedMapTexture::weak_type> shared;  // by the hash of the blob; shared by the views
};

}  // namespace orvessa
