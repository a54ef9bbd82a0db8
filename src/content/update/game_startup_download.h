#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "content/archives/channel_archives.h"
#include "content/delivery/content_delivery_records.h"
#include "content/game_update_progress.h"

namespace orvessa {

// The blobs that must be present before the game may be entered, and the run that brings them in. One caller fills it,
// then runs it.
class GameStartupDownload final : public WorkerTasks {
 public:
  struct Sources {
    std::shared_ptr<AssetBlobDownloader> downloader;
    std::shared_ptr<ChannelArchives> installer;  // required when `archives` is set
    Snapshot<DownloadArchiveCatalog> archives;
    InstalledBlobs installed;      // these count as present without checking the disk
    bool archivesOnly = false;     // blobs that are in no archive stay missing
    bool requireArchives = false;  // the channel offers only archives
  };

  // `variant` is the device's texture format.
  static bool IsStartupJob(std::string_view role, const ContentDeliveryJob& job, std::string_view variant);

  // A blob that is added again keeps its first scope.
  void Add(const DeliveredFile& blob, std::string scopePrefix);
  // Registers a resource that consists of blobs, to tell the player what an update has changed.
  void AddResource(std::string_view key, std::string hash);
  void CompareResources(const InstalledResources& previous);

  int FileCount() const { return static_cast<int>(blobs.size()); }
  std::int64_t TotalBytes() const { return totalBytes; }
  const std::vector<AssetBlobIdentity>& Blobs() const { return blobs; }
  const InstalledResources& Resources() const { return resources; }
  const std::string& ChangeSummary() const { return changeSummary; }

  Task<> Ensure(Sources sources, CancelToken token, GameProgressSink progress = {});

 private:
  class Run;

  std::vector<AssetBlobIdentity> blobs;
  std::vector<std::string> scopes;              // scope of each blob
  std::unordered_map<std::string, int> places;  // by path
  std::int64_t totalBytes = 0;
  InstalledResources resources;
  std::string changeSummary;
};

}  // namespace orvessa
