#include "content/release/side_release.h"

#include "content/release/game_content_coordinator.h"
#include "content/transfer/release_fetcher.h"

namespace orvessa {
namespace {

constexpr std::size_t KeyDigits = 16;

}  // namespace

Task<std::shared_ptr<SideRelease>> SideRelease::Open(SideReleaseOptions options, CancelToken token) {
  const std::shared_ptr<SideRelease> opened(new SideRelease);
  const std::shared_ptr<AssetReleaseStore> store = co_await RunOnWorker([opened, options] {
    opened->downloader = std::make_shared<AssetBlobDownloader>(
        options.origin, options.cacheRoot,
        DownloaderOptions{.transferTimeout = options.transferTimeout, .network = options.network});
    const FilePath state = GameContentCoordinator::StateDirectoryForOrigin(options.stateRoot, options.origin);
    return std::make_shared<AssetReleaseStore>(state / ("key-" + options.key.keyId.substr(0, KeyDigits)), options.key);
  });
  std::optional<AcceptedAssetRelease> release;
  try {
    release = co_await std::make_shared<ReleaseFetcher>(opened->downloader)->UpdateRelease(options.kind, store, token);
  } catch (const Error&) {
    opened->offline = true;
  }
  token.ThrowIfCancelled();
  if (!release) release = co_await store->Current(options.kind, token);
  if (!release) co_return nullptr;
  opened->manifest.assign(release->ManifestBytes().begin(), release->ManifestBytes().end());
  opened->source = Concat(options.kind, '#', release->Sequence());
  co_return opened;
}

SideRelease::~SideRelease() {
  if (downloader) downloader->Dispose();
}

Task<Bytes> SideRelease::Read(const UIBlob& blob, CancelToken token) const {
  return downloader->ReadVerifiedBlob(blob, token, !offline);
}

Task<FilePath> SideRelease::Fetch(const UIBlob& blob, CancelToken token) const {
  return downloader->Fetch(AssetBlobIdentity(blob), token, !offline);
}

}  // namespace orvessa
