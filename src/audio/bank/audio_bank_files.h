#pragma once

#include "content/transfer/asset_blob_downloader.h"

namespace orvessa {

// Provides the documents and tracks of a bank, and verifies them first. Any thread.
class AudioBankFiles : public WorkerTasks {
 public:
  // Both block.
  static std::shared_ptr<AudioBankFiles> Local(const FilePath& bankRoot);
  static std::shared_ptr<AudioBankFiles> Remote(Uri bankRoot, const FilePath& cacheRoot, DownloaderOptions options);

  // Checks size and hash of a file. A verified file is not read again until its modification time changes. Blocks.
  static void VerifyTrack(const FilePath& path, const DeliveredFile& blob, const CancelToken& token);

  virtual ~AudioBankFiles() = default;

  virtual Task<Bytes> Metadata(DeclaredFile file, CancelToken token) = 0;
  Task<FilePath> Track(DeliveredFile blob, CancelToken token);
  virtual void Dispose() {}

 private:
  virtual Task<FilePath> Fetch(const AssetBlobIdentity& blob, const CancelToken& token) = 0;
};

}  // namespace orvessa
