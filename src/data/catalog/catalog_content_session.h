#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

#include "content/transfer/release_fetcher.h"
#include "data/catalog/catalog_file_assembler.h"
#include "data/catalog/sharded_catalog.h"

namespace orvessa {

// Progress of a look-up, which needs the shared file and one shard.
struct CatalogLoadProgress {
  static constexpr int TotalFiles = 2;
  int readyFiles = 0;
};

// One verified release of the catalog. It assembles the databases on demand, and runs one operation at a time, on
// workers. Can be used from any thread; observers are called on workers, and may be empty.
class CatalogContentSession final : public WorkerTasks {
 public:
  using Opening = Task<std::shared_ptr<CatalogContentSession>>;
  using LocaleProgress =
      std::function<void(int readyFiles, int totalFiles, std::int64_t readyBytes, std::int64_t totalBytes)>;

  // Opens the latest release of the catalog's own role: from the origin or, offline, the one accepted last.
  static Opening Open(std::shared_ptr<ReleaseFetcher> releases, std::shared_ptr<AssetReleaseStore> store,
                      bool useAcceptedOfflineRelease, CancelToken token);
  // Opens the catalog of a game release, whose scope must be its own.
  static Opening OpenFromAccepted(std::shared_ptr<AssetBlobDownloader> downloader, AcceptedAssetRelease release,
                                  std::string scopePrefix, bool offline, CancelToken token);
  CatalogContentSession(const std::shared_ptr<AssetBlobDownloader>& downloader, const AcceptedAssetRelease& release,
                        CatalogDeliveryIndex index, CatalogDescriptor descriptor, const std::string& scopePrefix,
                        bool offline);

  bool HasLocale(std::string_view locale) const;
  // Assembles all files of a language ahead of time.
  Task<> PrepareLocale(std::string locale, CancelToken token, LocaleProgress progress = {});
  Task<std::vector<CatalogEntity>> Lookup(CatalogQuery query, CancelToken token,
                                          std::function<void(CatalogLoadProgress)> observer = {});
  Task<std::vector<CatalogDisplayRecord>> LookupDisplay(CatalogQuery query, CancelToken token);
  // A running query ends first; all others fail with DisposedError.
  Task<> Close();

  std::uint64_t Sequence() const { return sequence; }
  const std::string& Version() const { return assembler.Index().Version(); }
  const std::string& ManifestHash() const { return manifestHash; }
  int ShardCount() const { return static_cast<int>(reader.Descriptor().shards.size()); }

 private:
  static Opening OpenIndexed(std::shared_ptr<AssetBlobDownloader> downloader, AcceptedAssetRelease release,
                             CatalogDeliveryIndex index, std::string scopePrefix, bool offline, CancelToken token);
  // Waits until the query's files are ready. The returned permit allows the use of the reader.
  Task<Permit> Prepare(CatalogQuery query, CancelToken token, std::function<void(CatalogLoadProgress)> observer);
  Task<> Retire();
  void ThrowIfClosing() const;

  const std::uint64_t sequence;
  const std::string manifestHash;
  const bool offline;
  const CatalogFileAssembler assembler;
  ShardedCatalog reader;
  Semaphore operations{1};
  std::atomic<bool> closing = false;
  std::once_flag closeOnce;
  Task<> closed;
};

}  // namespace orvessa
