#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "content/cache/game_installation_store.h"
#include "content/cache/verified_file_index.h"
#include "content/transfer/asset_http_transport.h"
#include "content/transfer/transfer_retry.h"
#include "runtime/semaphore.h"

namespace orvessa {

class IncomingFile;

struct DownloaderOptions {
  double transferTimeout = 120;            // seconds for one request with its body: 1 to 600
  std::shared_ptr<HttpTransport> network;  // null for the system's own
  Backoff backoff = TransferBackoff;
  std::function<std::int64_t(const FilePath&)> availableSpace = FreeBytes;
};

// Manages one cache root and downloads blobs to it from one origin. Fetch returns a file that is verified to match the
// blob's identity. A blob is downloaded to "NAME.part", resumed with the entity tag in "NAME.etag", and renamed when
// its hash is correct. For any thread; the work runs on workers.
class AssetBlobDownloader final : public WorkerTasks {
 public:
  AssetBlobDownloader(Uri trustedOrigin, const FilePath& privateCacheRoot, DownloaderOptions options = {});

  // The verified file. `scope` is the folder of the blob's release below the origin, or empty.
  // With `turns` the caller limits its own transfers: one is held from the first request until the blob has arrived,
  // but not while it is flushed and published.
  Task<FilePath> Fetch(AssetBlobIdentity blob, CancelToken token, bool allowDownload = true, std::string scope = {},
                       Semaphore* turns = nullptr);
  Task<bool> IsCached(AssetBlobIdentity blob, CancelToken token);
  // Always hashes the bytes it reads, regardless of the ledger. A damaged file is deleted and downloaded once more.
  Task<Bytes> ReadVerifiedBlob(DeliveredFile reference, CancelToken token, bool allowDownload = true,
                               std::string scope = {});

  // SaveVerificationIndex and RequireFullVerification block.
  void SaveVerificationIndex() { verifiedFiles.Save(); }
  // Makes every file be hashed again before it counts as verified.
  void RequireFullVerification();
  // Cancels all transfers and rejects new ones.
  void Dispose();

  // Returns the function that installs the archive containing a blob; empty for a blob that is in none.
  using ArchiveLookup = std::function<std::function<Task<>(CancelToken)>(const AssetBlobIdentity&)>;
  void ServeFromArchives(ArchiveLookup lookup);

  // Shared with the other classes that work on this cache.
  const Uri& ConfiguredOrigin() const { return origin; }
  const FilePath& CacheRoot() const { return root; }
  const DownloaderOptions& Options() const { return options; }
  AssetHttpTransport& Transport() const { return *transport; }
  AssetHttpTransport& ArchiveTransport() const { return *archiveTransport; }
  VerifiedFileIndex& VerifiedFiles() { return verifiedFiles; }
  GameInstallationStore& Installation() { return installation; }
  KeyedLocks<std::string>& BlobLeases() { return blobLeases; }        // by relative path of the blob
  KeyedLocks<std::string>& AssemblyFiles() { return assemblyFiles; }  // by full path
  Semaphore& AssemblyGate() { return assemblyGate; }
  Semaphore& AssemblyPreparations() { return assemblyPreparations; }
  void ThrowIfDisposed() const;

 private:
  struct Job;

  bool Holds(const AssetBlobIdentity& blob, const CancelToken& token);
  std::function<Task<>(CancelToken)> ArchiveOf(const AssetBlobIdentity& blob);
  bool FindOnDisk(const Job& job);
  Task<> Attempt(Job* job, int attempt);
  Task<> Receive(Job* job, HttpResponse response, std::int64_t start);
  void Publish(const Job& job, IncomingFile& file);

  const Uri origin;
  const DownloaderOptions options;
  const FilePath root;
  const std::shared_ptr<AssetHttpTransport> transport, archiveTransport;
  VerifiedFileIndex verifiedFiles;
  GameInstallationStore installation;
  KeyedLocks<std::string> blobLeases, assemblyFiles;
  Semaphore transfers{6}, assemblyGate{3}, assemblyPreparations{6};
  std::mutex archiveGate;
  ArchiveLookup archiveLookup;
  std::atomic<bool> disposed = false;
};

// Appends a response body to a file, which must not grow beyond `size` (DataError with the text `excess`). `arrived` is
// called with the length of each piece.
Task<> ReceiveBody(std::shared_ptr<Reader> body, IncomingFile* file, std::int64_t size, const char* excess,
                   std::function<void(std::int64_t)> arrived, CancelToken token);

}  // namespace orvessa
