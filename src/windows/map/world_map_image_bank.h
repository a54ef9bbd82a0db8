#pragma once

#include <functional>
#include <map>
#include <memory>

#include "content/release/side_release.h"
#include "engine/render/texture.h"
#include "settings/base.h"
#include "windows/map/world_map_image_manifest.h"

namespace orvessa {

// The texture lives for as long as a view holds this.
using SharedMapTexture = std::shared_ptr<const Owned<Texture>>;

// The images of the maps. They are a signed release of their own and are fetched when a view needs one.
class WorldMapImageBank final : public MainTasks {
 public:
  ~WorldMapImageBank();

  // Opens the bank, once. Loads wait for that.
  void RequestWorldMapImages(const Uri& origin, const AssetReleaseKey& key, const FilePath& dataFolder,
                             const std::shared_ptr<HttpTransport>& network);
  // A bank that did not open, or only from what the device had kept, is opened anew by the next request.
  void TryAgain();
  // The image that the last segment of `resource` names. Nothing, and a warning, when it cannot be had.
  Task<SharedMapTexture> Load(std::string resource);

 private:
  Task<> Open(SideReleaseOptions options);
  Task<SharedMapTexture> Upload(WorldMapImageEntry entry, Bytes blocks);

  CancelSource lifetime;
  bool requested = false;
  TaskSource<> ready;
  std::shared_ptr<SideRelease> release;
  std::vector<WorldMapImageEntry> entries;
  std::map<std::string, SharedMapTexture::weak_type> shared;  // by the hash of the blob
};

}  // namespace orvessa
