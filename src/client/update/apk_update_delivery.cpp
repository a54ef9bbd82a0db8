/*
 * Obtains the update manifest in three steps: the release of the kind "apk" is fetched through the
 * downloader and the store, its manifest bytes are parsed, and the rules check the result against
 * the package's name.
 */
#include "client/update/apk_update_delivery.h"

#include "content/transfer/release_fetcher.h"
#include "content/trust/signed_json.h"

namespace orvessa {
namespace {

constexpr double TransferTimeoutSeconds = 30;

}  // namespace

ApkUpdateDelivery::ApkUpdateDelivery(const Uri& origin, const AssetReleaseKey& key, const FilePath& cacheRoot,
                                     const FilePath& stateRoot, std::shared_ptr<HttpTransport> network)
    : downloader(std::make_shared<AssetBlobDownloader>(
          origin, cacheRoot,
          DownloaderOptions{.transferTimeout = TransferTimeoutSeconds, .network = std::move(network)})),
      store(std::make_shared<AssetReleaseStore>(stateRoot, key)) {}

Task<ApkUpdateManifest> ApkUpdateDelivery::Fetch(std::string package, CancelToken token) {
  const auto fetcher = std::make_shared<ReleaseFetcher>(downloader);
  const AcceptedAssetRelease release = co_await fetcher->UpdateRelease("apk", store, token);
  const auto manifest = FromSignedJson<ApkUpdateManifest>(release.ManifestBytes());
  // Throws DataError, so a manifest for another package ends the task instead of reaching the
  // caller.
  ApkUpdateRules::Validate(manifest, package);
  co_return manifest;
}

}  // namespace orvessa
