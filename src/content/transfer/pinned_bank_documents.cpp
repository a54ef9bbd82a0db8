/*
 * Obtains the small JSON documents of a media bank and keeps the pinned ones on disk, named by
 * their hash. Metadata tries the cached copy first and goes to the network only when that copy is
 * absent or fails its check. Each request runs in DownloadOnce, which Download wraps in the shared
 * retry loop. DownloadPointer goes the same way over a transport of its own, but stores nothing,
 * as it has no hash to compare with.
 */
#include "content/transfer/pinned_bank_documents.h"

#include "content/cache/cache_directory_guard.h"
#include "content/local/local_asset_reader.h"
#include "content/transfer/asset_headers.h"
#include "content/transfer/asset_transport_policy.h"
#include "content/trust/sha256_digest.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Size = PinnedBankDocuments::Size;

constexpr std::string_view Extension = ".json";

// Returns a text like "texture bank metadata".
std::string Named(const MediaBank& bank, std::string_view what) { return Concat(bank.role, " bank ", what); }

std::string Sentence(const MediaBank& bank, std::string_view what) {
  return Concat(ToUpper(bank.metadata.substr(0, 1)), bank.metadata.substr(1), ' ', what);
}

Task<Bytes> DownloadOnce(MediaBank bank, AssetHttpTransport* transport, std::string path, std::int64_t limit, Size size,
                         CancelToken token) {
  // The transport itself refuses redirects and encoded bodies.
  const HttpResponse response = co_await transport->Send(transport->RequestFor(path), token);
  // A Content-Range header marks a partial body, which must not pass for the whole document.
  Demand(!response.headers.Has("Content-Range"), Concat("Invalid ", bank.metadata, " response"));
  if (response.status != HttpOk) throw HttpError(Concat(Sentence(bank, "response status "), response.status));
  // A declared length is tested before the body is read. With Exactly and a limit of 1000, a
  // declared 999 fails here; without a declared length, a body of 999 bytes fails at the last
  // check.
  if (response.length)
    Demand(size == Size::Exactly ? response.length == limit : response.length <= limit,
           Sentence(bank, "response size differs"));
  // ReadBody gets a bare pointer into this string, so it must live until the read has ended.
  const std::string tooLong = Sentence(bank, "exceeds limit");
  Bytes body = co_await ReadBody(response.body, limit, tooLong.c_str(), token);
  // TransientTransfer counts EndOfStreamError as final, so a short body is not requested again.
  if (size == Size::Exactly && std::ssize(body) != limit) throw EndOfStreamError(Sentence(bank, bank.truncated));
  co_return body;
}

}  // namespace

bool PinnedBankDocuments::IsManifestName(std::string_view path) {
  // ends_with must be tested first: it ensures that the subtraction of sizes cannot wrap below
  // zero.
  return path == "manifest.json" ||
         (path.ends_with(Extension) && IsHash(path.substr(0, path.size() - Extension.size())));
}

std::string PinnedBankDocuments::PackagePath(std::string_view sha256) { return Concat("packages/", sha256, Extension); }

void PinnedBankDocuments::ValidateOrigin(const MediaBank& bank, const Uri& origin) {
  if (!AssetTransportPolicy::IsContentDirectory(origin))
    throw ArgumentError("HTTPS " + Named(bank, "directory required"));
}

DeclaredFile PinnedBankDocuments::Reference(const MediaBank& bank, std::string path, std::string sha256,
                                            std::int64_t bytes) {
  // Both bounds are inclusive. The path is not examined here; Metadata does that.
  Demand(IsHash(sha256) && bytes >= 1 && bytes <= MaximumMetadataBytes, "Invalid pinned " + Named(bank, "metadata"));
  return {std::move(path), std::move(sha256), bytes};
}

Task<Bytes> PinnedBankDocuments::Download(MediaBank bank, AssetHttpTransport* transport, std::string path,
                                          std::int64_t limit, Size size, Backoff backoff, CancelToken token) {
  // Captures copies, because this function returns before the attempts are over. RetryTransient
  // then owns the lambda, and the label ends with the request path as it requires.
  const auto attempt = [=] { return DownloadOnce(bank, transport, path, limit, size, token); };
  return RetryTransient<Bytes>(attempt, Named(bank, transport->RequestFor(path).uri.Path()), token, std::move(backoff));
}

Task<Bytes> PinnedBankDocuments::DownloadPointer(MediaBank bank, Uri origin, std::string name, std::int64_t limit,
                                                 DownloaderOptions options, CancelToken token) {
  if (origin.Scheme() != "https") throw ArgumentError("HTTPS " + Named(bank, "directory required"));
  ValidateOrigin(bank, origin);
  co_await ToWorker();
  const auto transport = std::make_shared<AssetHttpTransport>(origin, options.transferTimeout,
                                                              AssetHttpTransport::Mode::Blobs, options.network);
  // Awaiting here, rather than returning the task, keeps the transport alive in this frame:
  // Download holds only a raw pointer to it.
  co_return co_await Download(bank, transport.get(), std::move(name), limit, Size::AtMost, options.backoff, token);
}

PinnedBankDocuments::PinnedBankDocuments(const MediaBank& bank, Uri origin, const FilePath& cacheRoot,
                                         DownloaderOptions options)
    : bank(bank), root(std::filesystem::absolute(cacheRoot)) {
  // The origin is checked before the disk is touched, and the ancestors before MakeFolders, so a
  // refusal creates no folders.
  ValidateOrigin(bank, origin);
  CacheDirectoryGuard::CheckAncestors(root, "Linked " + Named(bank, "cache"));
  MakeFolders(root);
  payloads = std::make_shared<AssetBlobDownloader>(std::move(origin), root / "payloads", std::move(options));
}

Task<Bytes> PinnedBankDocuments::Metadata(DeclaredFile file, CancelToken token) {
  // A manifest name is checked for its form only, but a package path must contain the very hash
  // that the file is pinned to.
  Demand(IsHash(file.sha256) && (IsManifestName(file.path) || file.path == PackagePath(file.sha256)),
         Concat("Invalid ", bank.metadata, " path"));
  co_await ToWorker();
  // The local name comes from the hash, not from the path, so a new "manifest.json" gets a file of
  // its own instead of replacing the old one.
  const std::string name = Concat(file.sha256, Extension), linked = "Linked " + Named(bank, "metadata");
  CacheDirectoryGuard::CheckAncestors(root / name, linked);
  try {
    // An absent or damaged copy leads on to the download below. Errors other than the two caught
    // here leave the file in place and go to the caller.
    if (InfoOf(root / name))
      co_return co_await LocalAssetReader::ReadVerified(root.string(), {name, file.sha256, file.bytes}, token);
  } catch (const DataError&) {
    DeleteFile(root / name);
  } catch (const EndOfStreamError&) {
    DeleteFile(root / name);
  }

  Bytes bytes = co_await Download(bank, &payloads->Transport(), file.path, file.bytes, Size::Exactly,
                                  payloads->Options().backoff, token);
  VerifyBytes(bytes, DeliveredFile::Of(file.sha256, file.bytes));
  // Tested between the verification and the write, so that a cancelled call adds nothing to the
  // cache.
  token.ThrowIfCancelled();
  // Repeated because the folders may have changed during the download.
  CacheDirectoryGuard::CheckAncestors(root / name, linked);
  WriteFileSafely(root / name, bytes);
  co_return bytes;
}

}  // namespace orvessa
