#pragma once

#include <memory>
#include <string>

#include "client/update/apk_update_rules.h"
#include "content/transfer/asset_blob_downloader.h"
#include "content/trust/asset_release_store.h"

namespace orvessa {

// Fetches the manifest of the app's newest package, as a signed release. Create one for each check. The constructor
// creates folders, so call it on a worker.
class ApkUpdateDelivery final : public WorkerTasks {
 public:
  // Without `network` the system's own is used.
  ApkUpdateDelivery(const Uri& origin, const AssetReleaseKey& key, const FilePath& cacheRoot, const FilePath& stateRoot,
                    std::shared_ptr<HttpTransport> network = {});
  ~ApkUpdateDelivery() { downloader->Dispose(); }

  // Returns a manifest that is signed with the key, not older than any seen before, and valid for this package.
  Task<ApkUpdateManifest> Fetch(std::string package, CancelToken token);

 private:
  const std::shared_ptr<AssetBlobDownloader> downloader;
  const std::shared_ptr<AssetReleaseStore> store;
};

}  // namespace orvessa
