#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <vector>

#include "data/catalog/catalog_descriptor.h"
#include "data/catalog/display_record.h"
#include "runtime/cancel.h"
#include "runtime/sqlite.h"

namespace orvessa {

// A query to the catalog, not validated yet.
struct CatalogQuery {
  std::string kind, locale;
  std::int64_t id = 0, level = 0, sublevel = 0;
};

// Reads the databases of a catalog in one folder. A file is verified before it is opened, and only one shard is open at
// a time. Can be used from any thread; every look-up blocks.
class ShardedCatalog {
 public:
  // Returns whether the file at the path matches its description.
  using Verifier = std::function<bool(const FilePath&, const CatalogFile&, const CancelToken&)>;

  // Without a verifier, the catalog hashes the files itself.
  ShardedCatalog(FilePath root, CatalogDescriptor descriptor, Verifier verifier = {});

  // Both return an empty list for an entity that the catalog does not contain.
  std::vector<CatalogEntity> Lookup(const CatalogQuery& query, const CancelToken& token = {});
  std::vector<CatalogDisplayRecord> LookupDisplay(const CatalogQuery& query, const CancelToken& token = {});

  const CatalogDescriptor& Descriptor() const { return descriptor; }
  // The path of the open shard; empty while there is none.
  std::string CurrentShard() const;
  void Dispose();

  // Inflates a zlib container of UTF-8 text.
  static std::string DecodeParameters(ByteSpan data, std::size_t limit);

 private:
  bool Select(const CatalogQuery& query, const CancelToken& token);
  void VerifyFile(const CatalogFile& file, const CancelToken& token) const;

  const FilePath root;
  const CatalogDescriptor descriptor;
  const Verifier verifier;

  mutable std::mutex gate;
  std::optional<Database> database;
  const CatalogRange* selected = nullptr;
  bool disposed = false;
};

}  // namespace orvessa
