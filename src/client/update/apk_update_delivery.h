#pragma once

#include <memory>
#include <string>

#include "client/update/apk_update_rules.h"
#include "content/transfer/asset_blob_downloader.h"
#include "content/trust/asset_release_store.h"

namespace orvessa {

// Fetches the manifest of the app's newest package, as a signed release. It lives for one check. Its constructor makes
// folders, so it belongs on a worker.
class ApkUpdateDelivery final : public WorkerTasks {
 public:
  // Without a network it takes the system's own.
  ApkUpdateDelivery(const Uri& origin, const AssetReleaseKey& key, const FilePath& cacheRoot, const FilePath& stateRoot,
                    std::shared_ptr<HttpTransport> network = {});
  ~ApkUpdateDelivery() { downloader->Dispose(); }

  // Signed with the key, no older than any that was seen before, and valid for this package.
  Task<ApkUpdateManifest> Fetch(std::string package, CancelToken token);

 private:
  const std::shared_ptr<AssetBlobDownloader> downloader;
  const std::shared_ptr<AssetReleaseStore> store;
};

}  // namespace orvessa
