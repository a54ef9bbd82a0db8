/*
 * Checks a catalog descriptor and finds the shard that covers an id. The search is binary and
 * right only for sorted ranges that do not overlap, which is what the validation demands. Both
 * compare places, ordered by kind, then locale, then id.
 */
#include "data/catalog/catalog_descriptor.h"

#include <algorithm>
#include <tuple>
#include <unordered_set>

#include "content/byte_sizes.h"
#include "content/trust/sha256_digest.h"
#include "data/catalog/display_record.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

using Place = std::tuple<std::string_view, std::string_view, std::int64_t>;
// The views point into the range, so a Place must not outlive it.
Place StartOf(const CatalogRange& range) { return {range.kind, range.locale, range.minId}; }
Place EndOf(const CatalogRange& range) { return {range.kind, range.locale, range.maxId}; }

}  // namespace

std::int64_t MaxCatalogFileBytes(std::string_view path) { return (path == SharedCatalogFile ? 256 : 128) * Mebibyte; }

// Finds the first shard that does not end before the wanted place, then checks that it does not
// start after it. With shards 1 to 10 and 20 to 30, id 25 gets the second; id 15 reaches it too,
// but 20 is greater than 15, so the result is null.
const CatalogRange* CatalogDescriptor::Find(std::string_view kind, std::string_view locale, std::int64_t id) const {
  const Place wanted{kind, locale, id};
  const auto found = std::ranges::lower_bound(shards, wanted, {}, EndOf);
  return found != shards.end() && StartOf(*found) <= wanted ? &*found : nullptr;
}

void ValidateDescriptor(const CatalogDescriptor& descriptor) {
  Demand(descriptor.schemaVersion == 1 && descriptor.shared.path == SharedCatalogFile && !descriptor.shards.empty() &&
             descriptor.shards.size() <= MaxCatalogShards,
         "Invalid catalog descriptor");
  ValidateFile(descriptor.shared);
  std::unordered_set<std::string_view> paths;
  const CatalogRange* before = nullptr;
  for (const CatalogRange& range : descriptor.shards) {
    Demand(IsCatalogKind(range.kind) && IsCatalogLocale(range.locale) && range.minId <= range.maxId,
           "Invalid catalog ID range");
    ValidateFile(range.file);
    Demand(range.file.path.starts_with("entities/") && paths.insert(range.file.path).second,
           "Invalid or duplicate entity shard path");
    // Strictly less: 1 to 10 may be followed by 11 to 20, but not by 10 to 20.
    Demand(!before || EndOf(*before) < StartOf(range), "Catalog ID ranges overlap or are unsorted");
    before = &range;
  }
}

void ValidateFile(const CatalogFile& file) {
  const std::string& path = file.path;
  // Backslashes and colons mark folders and drives on Windows, so they are refused like a leading
  // slash.
  Demand(file.bytes >= 1 && file.bytes <= MaxCatalogFileBytes(path) && IsHash(file.sha256) &&
             path.find("..") == path.npos && path.find_first_of("\\:") == path.npos && !path.starts_with('/') &&
             path.ends_with(".sqlite"),
         "Invalid catalog file identity, path or size");
}

}  // namespace orvessa
