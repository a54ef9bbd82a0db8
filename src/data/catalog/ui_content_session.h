#pragma once

#include <memory>
#include <string>

#include "content/delivery/ui_delivery_data.h"
#include "content/transfer/release_fetcher.h"
#include "runtime/collections.h"

namespace orvessa {

class UIContentSession;

// A validated atlas, and the session that it belongs to.
struct UIAtlasSelection {
  std::string id;
  std::weak_ptr<const UIContentSession> owner;
  UIAtlasDescriptor descriptor;

  int PageCount() const { return static_cast<int>(descriptor.pages.size()); }
  // `index` is the position in the list, not the page number. Throws RangeError for an invalid one.
  const UIAtlasPage& Page(int index) const;
};

// The atlases of one verified release of the role "ui". It never changes, and can be used from any thread.
class UIContentSession final : public WorkerTasks {
 public:
  // Opens the role's own latest release: from the origin or, offline, the last one that the store accepted.
  static Task<std::shared_ptr<UIContentSession>> Open(std::shared_ptr<ReleaseFetcher> releases,
                                                      std::shared_ptr<AssetReleaseStore> store,
                                                      bool useAcceptedOfflineRelease, CancelToken token);
  // Opens this role of a game release, whose scope must be its own. Blocks while it decodes the manifest.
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
  // Both load a blob into the cache. For a page this is only its largest picture.
  Task<UIAtlasPage> EnsurePage(Snapshot<UIAtlasSelection> selection, int index, CancelToken token);
  Task<DeliveredFile> EnsureGlyphTable(int index, CancelToken token);
  // Returns the ASTC blocks of that picture, after verifying them again.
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
