/*
 * Fetches the signed index of a release's archives and keeps a copy on disk. Cached and downloaded
 * envelopes pass through the same Open, which has the signature verified before the manifest is
 * parsed. A damaged copy is deleted and downloaded again, and a new one is written only after it
 * has been opened successfully.
 */
#include "content/archives/archive_index.h"

#include "content/transfer/asset_headers.h"
#include "content/trust/release_names.h"
#include "content/trust/signed_json.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

constexpr std::int64_t Limit = AssetEnvelopeJson::MaxEnvelopeBytes;
constexpr const char* TooLong = "Archive index exceeds budget";

Snapshot<DownloadArchiveCatalog> Open(ByteSpan envelope, const GameSnapshotIdentity& identity,
                                      const AssetManifestVerifier& verifier) {
  const AcceptedAssetRelease release = verifier.Open(envelope, ArchiveIndexKind, identity.Sequence());
  // The index must belong to exactly this release; a newer one is refused as well.
  Demand(release.Sequence() == identity.Sequence(), "Archive index sequence differs");
  return std::make_shared<const DownloadArchiveCatalog>(
      FromSignedJson<DownloadArchiveManifest>(release.ManifestBytes()), identity);
}

}  // namespace

Task<Snapshot<DownloadArchiveCatalog>> DownloadCatalog(std::shared_ptr<AssetBlobDownloader> downloader,
                                                       GameSnapshotIdentity identity, AssetReleaseKey key,
                                                       CancelToken token) {
  co_await ToWorker();
  const AssetManifestVerifier verifier(key);
  const FilePath folder = downloader->CacheRoot() / "archive-indexes";
  // The name contains the manifest's hash and the sequence, so each release has its own file.
  const FilePath local = folder / Concat(identity.ManifestSHA256(), "-", identity.Sequence(), ".release");
  CacheLinks.CheckTree(folder);
  if (CacheLinks.CheckFile(local)) {
    try {
      co_return Open(ReadFile(local, Limit), identity, verifier);
    } catch (const Error& error) {
      // Other errors are passed on and leave the file alone. The download follows after the
      // handler, since C++ forbids co_await inside one.
      if (!IsDamage(error)) throw;
      DeleteFile(local);
    }
  }

  AssetHttpTransport& transport = downloader->Transport();
  const HttpResponse response =
      co_await transport.Send(transport.RequestFor(DownloadArchiveCatalog::IndexPath(identity)), token);
  if (response.status == HttpNotFound) co_return nullptr;
  // A partial body could not be verified, so only a complete response is accepted.
  Demand(response.status == HttpOk && !response.headers.Has("Content-Range"), "Invalid archive index response");
  // Refuses an oversized body early if its length is declared; ReadBody enforces the limit in
  // either case.
  Demand(response.length.value_or(0) <= Limit, TooLong);
  const Bytes envelope = co_await ReadBody(response.body, Limit, TooLong, token);
  Snapshot<DownloadArchiveCatalog> catalog = Open(envelope, identity, verifier);
  token.ThrowIfCancelled();
  CacheLinks.MakeFolder(folder);
  WriteFileSafely(local, envelope);
  co_return catalog;
}

}  // namespace orvessa
