#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <unordered_set>

#include "content/archives/retained_archives.h"
#include "content/transfer/asset_blob_downloader.h"
#include "runtime/collections.h"

namespace orvessa {

// Both errors mean that the channel is being republished: checking for a release again may help.
struct ArchiveChangedError : IoError {
  ArchiveChangedError() : IoError("Archive changed while the channel was being published") {}
};
struct ArchiveUnavailableError : IoError {
  ArchiveUnavailableError() : IoError("Archive is not available on this channel") {}
};

// One archive to install, and which of its members.
struct ArchiveInstall {
  Snapshot<DownloadArchiveCatalog> catalog;
  int index = 0;
  Snapshot<std::unordered_set<std::string>> needed;  // blob paths; may include members of other archives
  // At most ten times a second, on workers. Both may be empty.
  std::function<void(std::int64_t received, std::int64_t total)> transferProgress;
  std::function<void(int done, int wanted)> extractionProgress;

  const DownloadArchive& Archive() const { return catalog->Archives().at(index); }
};

// Installs blobs into a downloader's cache from archives: an archive is downloaded, resumed and hashed as a whole, then
// each wanted member is unpacked, verified and moved to its final name. Failures are not retried here. Create one for
// each downloader.
class ChannelArchives final : public WorkerTasks {
 public:
  explicit ChannelArchives(std::shared_ptr<AssetBlobDownloader> downloader);

  // Makes the downloader take the blobs of this catalog from their archives; with null it downloads every blob
  // separately.
  void UseChannelArchives(Snapshot<DownloadArchiveCatalog> catalog);
  Task<> InstallArchive(ArchiveInstall install, CancelToken token);
  RetainedArchives& Retained() { return retained; }

 private:
  struct Extraction;

  std::int64_t MissingBytes(const ArchiveInstall& install, const CancelToken& token);
  std::int64_t BytesToTransfer(const DownloadArchive& archive, const FilePath& local, const CancelToken& token);
  Task<> FetchArchive(const ArchiveInstall* install, FilePath local, std::int64_t extractionBytes, CancelToken token);
  Task<> ExtractArchive(const ArchiveInstall* install, FilePath local, CancelToken token);
  Task<> ExtractMember(Extraction* from, int number, CancelToken token);

  const std::shared_ptr<AssetBlobDownloader> downloader;
  RetainedArchives retained;
  KeyedLocks<std::string> archiveGates;  // by hash
  Semaphore archiveTransfers{2}, extraction{1};
};

}  // namespace orvessa
