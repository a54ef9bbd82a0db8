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

// What is asked of the catalog, before any rule was applied to it.
struct CatalogQuery {
  std::string kind, locale;
  std::int64_t id = 0, level = 0, sublevel = 0;
};

// Reads the databases of a catalog in one folder. A file is verified before it is opened, and one shard is open at a
// time. For any thread; every look-up blocks.
class ShardedCatalog {
 public:
  // Whether the file at a path is the described one.
  using Verifier = std::function<bool(const FilePath&, const CatalogFile&, const CancelToken&)>;

  // Without a verifier it hashes the files itself.
  ShardedCatalog(FilePath root, CatalogDescriptor descriptor, Verifier verifier = {});

  // Both are empty for what the catalog does not hold.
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
