#pragma once

#include "content/transfer/asset_blob_downloader.h"

namespace orvessa {

// Where a bank's documents and tracks come from. All that it gives is verified. Any thread.
class AudioBankFiles : public WorkerTasks {
 public:
  // Both block.
  static std::shared_ptr<AudioBankFiles> Local(const FilePath& bankRoot);
  static std::shared_ptr<AudioBankFiles> Remote(Uri bankRoot, const FilePath& cacheRoot, DownloaderOptions options);

  // Size and hash of a file. One that has passed is not read again while its time stays. Blocks.
  static void VerifyTrack(const FilePath& path, const UIBlob& blob, const CancelToken& token);

  virtual ~AudioBankFiles() = default;

  virtual Task<Bytes> Metadata(ProfileMipFile file, CancelToken token) = 0;
  Task<FilePath> Track(UIBlob blob, CancelToken token);
  virtual void Dispose() {}

 private:
  virtual Task<FilePath> Fetch(const AssetBlobIdentity& blob, const CancelToken& token) = 0;
};

}  // namespace orvessa
