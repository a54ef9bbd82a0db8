#pragma once

#include <atomic>
#include <cstdint>
#include <set>
#include <string>
#include <string_view>

#include "content/transfer/asset_blob_downloader.h"

namespace orvessa {

// Removes what the active release no longer needs. It takes no leases: what is being written is protected by its age,
// since a file that changed in the last two minutes stays. Links are never followed or removed, and a file that cannot
// be moved or deleted is skipped. The sweeps block; the counters may be read from any thread meanwhile.
class GameCacheJanitor {
 public:
  struct Result {
    int files = 0, moved = 0;
    std::int64_t bytes = 0;

    std::string ToString() const;
  };
  struct AssetKeep {
    std::set<std::string> blobs;  // hashes
    std::set<std::string> roots;  // folders of assemblers, relative to the cache root: "content/ROLE/VERSION/HASH"
  };

  // Files of an old version of a role are moved into its kept version, so that the unchanged ones need no download.
  Result SweepAssets(AssetBlobDownloader& downloader, const AssetKeep& keep, const CancelToken& token = {});
  // Keeps everything that the bank's active manifest refers to. Older generations of its cache are deleted completely,
  // whatever their age.
  Result SweepTextureBank(const FilePath& mediaRoot, std::string_view manifestSha256, const CancelToken& token = {});
  Result SweepAudioBank(const FilePath& mediaRoot, std::string_view manifestSha256, const CancelToken& token = {});

  void ResetDeleted() { deleted = processed = planned = 0; }
  int Deleted() const { return deleted; }
  // Progress of SweepAssets; at least one step is planned.
  int Processed() const { return processed; }
  int Planned() const { return planned; }

 private:
  class Sweep;

  std::atomic<int> deleted = 0, processed = 0, planned = 0;
};

}  // namespace orvessa
