#pragma once

#include <memory>
#include <string>

#include "content/delivery/ui_delivery_data.h"
#include "content/transfer/release_fetcher.h"
#include "runtime/collections.h"

namespace orvessa {

class UIContentSession;

// An atlas that has passed every rule, with the session that it came from.
struct UIAtlasSelection {
  std::string id;
  std::weak_ptr<const UIContentSession> owner;
  UIAtlasDescriptor descriptor;

  int PageCount() const { return static_cast<int>(descriptor.pages.size()); }
  // By its place in the list, not by its number. RangeError outside.
  const UIAtlasPage& Page(int index) const;
};

// The atlases of one verified release of the role "ui". It never changes, and serves any thread.
class UIContentSession final : public WorkerTasks {
 public:
  // The role's own latest release: from the origin, or offline the one that the store accepted last.
  static Task<std::shared_ptr<UIContentSession>> Open(std::shared_ptr<ReleaseFetcher> releases,
                                                      std::shared_ptr<AssetReleaseStore> store,
                                                      bool useAcceptedOfflineRelease, CancelToken token);
  // The role of a game release, whose scope must be its own. It decodes the manifest, and so blocks.
  static std::shared_ptr<UIContentSession> OpenFromAccepted(std::shared_ptr<AssetBlobDownloader> downloader,
                                                            const AcceptedAssetRelease& release,
                                                            std::string scopePrefix, bool offline);
  UIContentSession(std::shared_ptr<AssetBlobDownloader> downloader, const AcceptedAssetRelease& release,
                   std::string scopePrefix, bool offline);

  std::uint64_t Sequence() const { return sequence; }
  int AtlasCount() const { return static_cast<int>(manifest.atlases.size()); }
  int GlyphCount() const { return static_cast<int>(manifest.glyphTables.size()); }
  const FilePath& CacheRoot() const { return downloader->CacheRoot(); }
  const std::string& AtlasID(int index) const;

  Task<Snapshot<UIAtlasSelection>> LoadAtlas(int index, CancelToken token);
  // These two bring a blob into the cache. Of a page that is its largest picture alone.
  Task<UIAtlasPage> EnsurePage(Snapshot<UIAtlasSelection> selection, int index, CancelToken token);
  Task<UIBlob> EnsureGlyphTable(int index, CancelToken token);
  // The ASTC blocks of that picture, verified once more.
  Task<Bytes> ReadPage(Snapshot<UIAtlasSelection> selection, int index, CancelToken token);

 private:
  const UIAtlasPage& OwnPage(const Snapshot<UIAtlasSelection>& selection, int index);

  const std::shared_ptr<AssetBlobDownloader> downloader;
  const UIDeliveryManifest manifest;
  const BlobTable blobs;
  const std::string scopePrefix;
  const bool offline;
  const std::uint64_t sequence;
};

}  // namespace orvessa
