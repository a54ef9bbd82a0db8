/*
 * Gives out the documents and tracks of a bank from a local directory or from a remote origin with
 * a cache. The two implementations differ in how they read metadata and in how `Fetch` finds a
 * track's path. `Track` then moves to a worker and runs the same check of size and SHA-256 for
 * both. Successful checks are remembered for the whole process, so instances share them.
 */
#include "audio/bank/audio_bank_files.h"

#include "content/cache/cache_directory_guard.h"
#include "content/cache/recent_checks.h"
#include "content/delivery/bank_metadata_stats.h"
#include "content/local/local_asset_reader.h"
#include "content/transfer/pinned_bank_documents.h"
#include "runtime/buffers.h"
#include "runtime/crypto.h"
#include "runtime/file.h"
#include "runtime/process_wide.h"

namespace orvessa {
namespace {

constexpr std::size_t BytesPerRead = 64 * Kibibyte;

// Findings do not expire with time, as a changed file already gets a different finding. The type
// of its own gives `ProcessWide` a separate store for tracks.
struct VerifiedTracks : RecentChecks {
  VerifiedTracks() : RecentChecks({.seconds = INFINITY, .capacity = 4096}) {}
};

class LocalFiles final : public AudioBankFiles {
 public:
  // The root is made absolute so that a later change of the working directory cannot redirect it.
  explicit LocalFiles(const FilePath& bankRoot) : root(std::filesystem::absolute(bankRoot)) {
    CacheDirectoryGuard::CheckAncestors(root, "Linked local audio bank");
  }

  Task<Bytes> Metadata(DeclaredFile file, CancelToken token) override {
    return LocalAssetReader::ReadVerified(root.string(), std::move(file), std::move(token));
  }

 private:
  // Nothing has to be transferred, so the task is already done. Whether the file exists is found
  // out in `VerifyTrack`.
  Task<FilePath> Fetch(const AssetBlobIdentity& blob, const CancelToken&) override {
    return Task<FilePath>::Done(root / blob.Path());
  }

  const FilePath root;
};

class RemoteFiles final : public AudioBankFiles {
 public:
  RemoteFiles(Uri origin, const FilePath& cacheRoot, DownloaderOptions options)
      : documents(
            std::make_shared<PinnedBankDocuments>(AudioMediaBank, std::move(origin), cacheRoot, std::move(options))) {}

  Task<Bytes> Metadata(DeclaredFile file, CancelToken token) override {
    return documents->Metadata(std::move(file), std::move(token));
  }

  void Dispose() override { documents->Payloads().Dispose(); }

 private:
  Task<FilePath> Fetch(const AssetBlobIdentity& blob, const CancelToken& token) override {
    return documents->Payloads().Fetch(blob, token);
  }

  const std::shared_ptr<PinnedBankDocuments> documents;
};

// Reads block by block, so memory use does not grow with the track, and a cancelled caller waits
// for one block at most. A read of 0 bytes ends the loop.
std::string HashOfFile(const FilePath& path, const CancelToken& token) {
  File file(path, File::Mode::Read);
  PooledBuffer buffer = RentBuffer(BytesPerRead);
  Sha256 hash;
  while (const std::size_t count = file.Read(buffer.Span())) {
    token.ThrowIfCancelled();
    hash.Add(buffer.Span().first(count));
  }
  return Hex(hash.Finish());
}

}  // namespace

std::shared_ptr<AudioBankFiles> AudioBankFiles::Local(const FilePath& bankRoot) {
  return std::make_shared<LocalFiles>(bankRoot);
}

std::shared_ptr<AudioBankFiles> AudioBankFiles::Remote(Uri bankRoot, const FilePath& cacheRoot,
                                                       DownloaderOptions options) {
  return std::make_shared<RemoteFiles>(std::move(bankRoot), cacheRoot, std::move(options));
}

// Both parameters are taken by value because the coroutine needs them after its suspensions.
Task<FilePath> AudioBankFiles::Track(DeliveredFile blob, CancelToken token) {
  const FilePath path = co_await Fetch(AssetBlobIdentity(blob), token);
  // The check blocks on file access and hashing, so it must not run on whichever thread resumed
  // the fetch.
  co_await ToWorker();
  VerifyTrack(path, blob, token);
  co_return path;
}

void AudioBankFiles::VerifyTrack(const FilePath& path, const DeliveredFile& blob, const CancelToken& token) {
  ValidateBlob(blob);
  CacheDirectoryGuard::CheckAncestors(path, "Linked audio track cache");
  token.ThrowIfCancelled();
  const std::optional<FileInfo> info = InfoOf(path);
  if (!info) throw NotFoundError("Local audio track is absent: " + path.string());
  // Comparing the size first rejects a truncated file without reading it.
  Demand(info->size == blob.bytes, "Local audio track byte size differs");

  VerifiedTracks& verified = ProcessWide<VerifiedTracks>();
  // Joins the expected hash and the modification time, so a change of either forces a new check.
  // The time was taken before hashing: if the file is rewritten meanwhile, the remembered time is
  // the old one and the next call reads the file again.
  const std::string finding = Concat(blob.sha256, ' ', info->written);
  if (verified.Holds(path.string(), finding)) return;
  ++BankMetadataStats::audioTrackVerifies;
  Demand(HashOfFile(path, token) == blob.sha256, "Local audio track SHA-256 differs");
  // Reached only after the hash matched, so a failed file is hashed again at the next attempt.
  verified.Remember(path.string(), finding);
}

}  // namespace orvessa
