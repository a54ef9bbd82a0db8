#pragma once

#include <memory>

#include "content/archives/download_archive_catalog.h"
#include "content/transfer/asset_blob_downloader.h"
#include "content/trust/asset_manifest_verifier.h"
#include "runtime/collections.h"

namespace orvessa {

// The separately signed list of a game release's archives, from the cache or the origin. Null when the origin has none.
Task<Snapshot<DownloadArchiveCatalog>> DownloadCatalog(std::shared_ptr<AssetBlobDownloader> downloader,
                                                       GameSnapshotIdentity identity, AssetReleaseKey key,
                                                       CancelToken token);

}  // namespace orvessa
