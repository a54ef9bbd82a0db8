#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "content/transfer/asset_blob_downloader.h"
#include "content/trust/asset_release_store.h"

namespace orvessa {

// Downloads release envelopes from a downloader's origin, one at a time and without retries, and passes them to a
// store, which verifies and keeps them. `lowestSequence` is the parameter of AssetReleaseStore::Accept.
class ReleaseFetcher final : public WorkerTasks {
 public:
  explicit ReleaseFetcher(std::shared_ptr<AssetBlobDownloader> downloader) : downloader(std::move(downloader)) {}

  // The latest release of a kind, from the root of the origin.
  Task<AcceptedAssetRelease> UpdateRelease(std::string kind, std::shared_ptr<AssetReleaseStore> store,
                                           CancelToken token);
  // The same or, when offline, the release that the store last accepted, if there is one.
  Task<std::optional<AcceptedAssetRelease>> Latest(std::string kind, std::shared_ptr<AssetReleaseStore> store,
                                                   bool offline, CancelToken token);
  Task<AuthenticatedAssetRelease> UpdateReleaseWithEnvelope(std::string kind, std::shared_ptr<AssetReleaseStore> store,
                                                            CancelToken token, std::uint64_t lowestSequence = 1);
  // The release of a role from its own folder. It must be exactly the file that the game release names.
  Task<AuthenticatedAssetRelease> UpdateImmutableRelease(std::string kind, std::string scopePrefix,
                                                         std::string envelopeSha256, std::int64_t envelopeBytes,
                                                         std::shared_ptr<AssetReleaseStore> store, CancelToken token,
                                                         std::uint64_t lowestSequence = 1);

  const std::shared_ptr<AssetBlobDownloader>& Downloader() const { return downloader; }

 private:
  struct Pin {
    std::string scope, sha256;
    std::int64_t bytes = 0;
  };

  Task<AuthenticatedAssetRelease> FetchRelease(std::string kind, std::optional<Pin> pin,
                                               std::shared_ptr<AssetReleaseStore> store, CancelToken token,
                                               std::uint64_t lowestSequence);

  const std::shared_ptr<AssetBlobDownloader> downloader;
  Semaphore gate{1};
};

}  // namespace orvessa
