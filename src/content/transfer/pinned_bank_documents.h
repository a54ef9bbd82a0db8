#pragma once

#include "content/cache/delivered_file.h"
#include "content/release/media_bank.h"
#include "content/transfer/asset_blob_downloader.h"

namespace orvessa {

// The manifest and the packages of a media bank on its origin, each pinned by hash and size and kept in the bank's
// cache, with the downloader of its payloads. Messages name the bank by its role. For any thread.
class PinnedBankDocuments final : public WorkerTasks {
 public:
  static constexpr std::int64_t MaximumMetadataBytes = 8 * Mebibyte;
  enum class Size { AtMost, Exactly };

  // True for "manifest.json", or a hash followed by ".json".
  static bool IsManifestName(std::string_view path);
  static std::string PackagePath(std::string_view sha256);
  static void ValidateOrigin(const MediaBank& bank, const Uri& origin);
  static DeclaredFile Reference(const MediaBank& bank, std::string path, std::string sha256, std::int64_t bytes);
  // One small document, with retries. The transport outlives the task.
  static Task<Bytes> Download(MediaBank bank, AssetHttpTransport* transport, std::string path, std::int64_t limit,
                              Size size, Backoff backoff, CancelToken token);
  // A pointer to a bank is not signed, so it is taken over HTTPS only.
  static Task<Bytes> DownloadPointer(MediaBank bank, Uri origin, std::string name, std::int64_t limit,
                                     DownloaderOptions options, CancelToken token);

  // The constructor blocks.
  PinnedBankDocuments(const MediaBank& bank, Uri origin, const FilePath& cacheRoot, DownloaderOptions options);

  // A cached copy is verified at every read, and fetched again when it fails.
  Task<Bytes> Metadata(DeclaredFile file, CancelToken token);

  const FilePath& Root() const { return root; }
  AssetBlobDownloader& Payloads() const { return *payloads; }

 private:
  const MediaBank bank;
  const FilePath root;
  std::shared_ptr<AssetBlobDownloader> payloads;
};

}  // namespace orvessa
