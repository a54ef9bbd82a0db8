#pragma once

#include <memory>

#include "content/delivery/bounded_metadata_cache.h"
#include "models/catalogs/model_catalog_index.h"
#include "runtime/semaphore.h"

namespace orvessa {

// Maps models to their packaged files, from a catalog that is pinned by its hash. For any thread.
class LocalModelCatalog final : public WorkerTasks {
 public:
  static Task<std::shared_ptr<LocalModelCatalog>> Open(std::string expectedHash, CatalogReader readCatalog,
                                                       CatalogReader readBank, CancelToken token);
  LocalModelCatalog(ModelCatalogIndex index, CatalogReader read) : index(std::move(index)), read(std::move(read)) {}

  // Returns the files of a model. Recently loaded ones are cached.
  Task<Snapshot<ModelCatalogSelection>> Load(std::string id, CancelToken token);

  bool Contains(const std::string& id) const { return index.Contains(id); }
  std::vector<std::string> IDs() const { return index.IDs(); }
  const std::string& Encoding() const { return index.Encoding(); }
  int CachedModels() const { return cache.Count(); }
  std::int64_t CachedMetadataBytes() const { return cache.RetainedBytes(); }

 private:
  static constexpr int CacheLimit = 16;

  const ModelCatalogIndex index;
  const CatalogReader read;
  Semaphore gate{1};
  BoundedMetadataCache<ModelCatalogSelection> cache{CacheLimit, ModelCatalogIndex::MaxDescriptorBytes};
};

}  // namespace orvessa
