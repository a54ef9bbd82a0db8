/*
 * Opens a signed release from an origin and reads its blobs through a downloader that all releases
 * from one Open share. Open builds that shared Origin on a worker, asks for the latest release
 * through Ask and falls back to the stored one. Latest repeats Ask with the same Origin and yields
 * a new object, leaving the old one unchanged.
 */
#include "content/release/side_release.h"

#include "content/release/game_content_coordinator.h"
#include "content/transfer/release_fetcher.h"

namespace orvessa {
namespace {

constexpr std::size_t KeyDigits = 16;

}  // namespace

// State shared by all releases of one kind.
struct SideRelease::Origin {
  // Runs when the last release and pending request let go of the Origin. A caller must therefore
  // keep its release until its Read and Fetch tasks have ended.
  ~Origin() { downloader->Dispose(); }

  std::string kind;
  std::shared_ptr<AssetBlobDownloader> downloader;
  std::shared_ptr<AssetReleaseStore> store;
};

// The parameter `from` is empty after the move, so `source` has to read the member through `this`.
SideRelease::SideRelease(std::shared_ptr<const Origin> from, const AcceptedAssetRelease& release, bool offline)
    : from(std::move(from)),
      manifest(ToBytes(release.ManifestBytes())),
      source(Concat(this->from->kind, '#', release.Sequence())),
      offline(offline) {}

Task<std::shared_ptr<SideRelease>> SideRelease::Open(SideReleaseOptions options, CancelToken token) {
  const std::shared_ptr<const Origin> from = co_await RunOnWorker([options] {
    // State is separated by origin and by the first 16 characters of the key's identifier, so
    // another key gets another folder.
    const FilePath state = GameContentCoordinator::StateDirectoryForOrigin(options.stateRoot, options.origin);
    return std::shared_ptr<const Origin>(
        new Origin{.kind = options.kind,
                   .downloader = std::make_shared<AssetBlobDownloader>(
                       options.origin, options.cacheRoot,
                       DownloaderOptions{.transferTimeout = options.transferTimeout, .network = options.network}),
                   .store = std::make_shared<AssetReleaseStore>(
                       state / ("key-" + options.key.keyId.substr(0, KeyDigits)), options.key)});
  });
  if (auto latest = co_await Ask(from, token)) co_return latest;
  const auto kept = co_await from->store->Current(from->kind, token);
  if (!kept) co_return nullptr;
  co_return std::shared_ptr<SideRelease>(new SideRelease(from, *kept, /*offline=*/true));
}

Task<std::shared_ptr<SideRelease>> SideRelease::Latest(CancelToken token) const { return Ask(from, std::move(token)); }

Task<std::shared_ptr<SideRelease>> SideRelease::Ask(std::shared_ptr<const Origin> from, CancelToken token) {
  try {
    const AcceptedAssetRelease release =
        co_await std::make_shared<ReleaseFetcher>(from->downloader)->UpdateRelease(from->kind, from->store, token);
    co_return std::shared_ptr<SideRelease>(new SideRelease(from, release, /*offline=*/false));
  } catch (const Error&) {
    // No network, or a server that has no such release.
  }
  // Keeps a cancelled request from passing as an unavailable release, which would make Open go on
  // to the stored one.
  token.ThrowIfCancelled();
  co_return nullptr;
}

Task<Bytes> SideRelease::Read(const DeliveredFile& blob, CancelToken token) const {
  // An offline release forbids downloading, so a blob that is not cached fails without a request.
  return from->downloader->ReadVerifiedBlob(blob, token, !offline);
}

Task<FilePath> SideRelease::Fetch(const DeliveredFile& blob, CancelToken token) const {
  return from->downloader->Fetch(AssetBlobIdentity(blob), token, !offline);
}

}  // namespace orvessa
