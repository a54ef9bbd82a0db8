#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "content/delivery/bounded_metadata_cache.h"
#include "content/delivery/chunked_file_assembler.h"
#include "content/delivery/content_delivery_index.h"
#include "content/delivery/content_job_index.h"
#include "content/release/game_release_capabilities.h"
#include "content/transfer/release_fetcher.h"

namespace orvessa {

// The jobs and files of one role's verified release: the door through which regions, models and collision data are
// read. For any thread.
class ContentDeliverySession final : public WorkerTasks {
 public:
  struct Options {
    std::string scopePrefix;  // empty: its blobs lie at the root of the origin
    bool offline = false;     // nothing is downloaded
    std::optional<GameReleaseCapabilities> capabilities;
    int rendererAbi = 1;  // renderer version that the release was signed for
  };

  // Opens the role's latest release: from the origin or, when offline, the one that the store last accepted.
  static Task<std::shared_ptr<ContentDeliverySession>> Open(std::string role, std::shared_ptr<ReleaseFetcher> releases,
                                                            std::shared_ptr<AssetReleaseStore> store,
                                                            bool useAcceptedOfflineRelease, CancelToken token);
  // Opens a role of a game release, which must have a scope of its own. Blocks, because it decodes the manifest.
  static std::shared_ptr<ContentDeliverySession> OpenFromAccepted(const std::string& role,
                                                                  std::shared_ptr<AssetBlobDownloader> downloader,
                                                                  const AcceptedAssetRelease& release, Options options);
  ContentDeliverySession(std::shared_ptr<AssetBlobDownloader> downloader, const AcceptedAssetRelease& release,
                         ContentDeliveryIndex index, Options options);

  // Completes at once for a job that is in memory.
  Task<Snapshot<ContentJobIndex>> LoadJob(std::string id, CancelToken token);
  Task<FilePath> EnsureFile(std::string id, std::string relative, CancelToken token, FileProgressSink progress = {});
  void SaveVerificationIndex() { downloader->SaveVerificationIndex(); }

  const std::string& Role() const { return index.Role(); }
  const FilePath& Root() const { return assembler->Root(); }
  const std::vector<ContentDeliveryJob>& Jobs() const { return index.Jobs(); }
  std::uint64_t Sequence() const { return sequence; }
  const std::optional<GameReleaseCapabilities>& Capabilities() const { return options.capabilities; }
  int RendererABI() const { return options.rendererAbi; }
  bool GeometryOnlyEnabled() const;
  int LoadedMetadataCount() const { return loadedJobs.Count(); }
  std::int64_t LoadedMetadataBytes() const { return loadedJobs.RetainedBytes(); }

  // Memory, in bytes, that a session may use for descriptors other than those of models. Process-wide, set at the
  // start.
  static std::int64_t TileDescriptorBudget();
  static void SizeTileDescriptorBudget(int deviceMegabytes);

 private:
  const std::shared_ptr<AssetBlobDownloader> downloader;
  const ContentDeliveryIndex index;
  const Options options;
  const std::uint64_t sequence;
  std::shared_ptr<ChunkedFileAssembler> assembler;
  Semaphore metadataGate{1};
  BoundedMetadataCache<ContentJobIndex> loadedJobs;
};

}  // namespace orvessa
