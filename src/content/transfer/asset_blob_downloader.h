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
  std::shared_ptr<HttpTransport> network;  // none: the system's own
  Backoff backoff = TransferBackoff;
  std::function<std::int64_t(const FilePath&)> availableSpace = FreeBytes;
};

// Owns one cache root and the origin that fills it, and turns a blob's identity into a file that is known to match it.
// A blob is downloaded into "NAME.part", resumed under the entity tag in "NAME.etag", and gets its name when its hash
// is right. For any thread; its tasks do their work on workers.
class AssetBlobDownloader final : public WorkerTasks {
 public:
  AssetBlobDownloader(Uri trustedOrigin, const FilePath& privateCacheRoot, DownloaderOptions options = {});

  // The verified file. `scope` is the folder of the blob's release below the origin, or empty.
  // With `turns` the caller limits its own transfers: one is held from the first request until the blob has arrived,
  // but not while it is flushed and published.
  Task<FilePath> Fetch(AssetBlobIdentity blob, CancelToken token, bool allowDownload = true, std::string scope = {},
                       Semaphore* turns = nullptr);
  Task<bool> IsCached(AssetBlobIdentity blob, CancelToken token);
  // Hashes what it reads, whatever the ledger says. A damaged file is deleted and downloaded once more.
  Task<Bytes> ReadVerifiedBlob(UIBlob reference, CancelToken token, bool allowDownload = true, std::string scope = {});

  // These two block.
  void SaveVerificationIndex() { verifiedFiles.Save(); }
  // From now on every file is hashed again before it counts.
  void RequireFullVerification();
  // Ends the transfers and refuses new fetches.
  void Dispose();

  // For a blob that comes in an archive: the function that installs it. Empty for every other.
  using ArchiveLookup = std::function<std::function<Task<>(CancelToken)>(const AssetBlobIdentity&)>;
  void ServeFromArchives(ArchiveLookup lookup);

  // What the other workers on this cache share with it.
  const Uri& ConfiguredOrigin() const { return origin; }
  const FilePath& CacheRoot() const { return root; }
  const DownloaderOptions& Options() const { return options; }
  AssetHttpTransport& Transport() const { return *transport; }
  AssetHttpTransport& ArchiveTransport() const { return *archiveTransport; }
  VerifiedFileIndex& VerifiedFiles() { return verifiedFiles; }
  GameInstallationStore& Installation() { return installation; }
  KeyedLocks<std::string>& BlobLeases() { return blobLeases; }        // by the blob's relative path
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

// Appends a body to a file, which must not grow beyond `size` (DataError `excess`).
// `arrived` hears the length of each piece.
Task<> ReceiveBody(std::shared_ptr<Reader> body, IncomingFile* file, std::int64_t size, const char* excess,
                   std::function<void(std::int64_t)> arrived, CancelToken token);

}  // namespace orvessa
