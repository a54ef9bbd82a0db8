#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace orvessa {

inline constexpr std::string_view SharedCatalogFile = "shared.sqlite";
inline constexpr std::size_t MaxCatalogShards = 8192;
std::int64_t MaxCatalogFileBytes(std::string_view path);

struct CatalogFile {
  std::string path, sha256;
  std::int64_t bytes = 0;
};
void Fields(auto& json, CatalogFile& file) {
  json("path", file.path);
  json("sha256", file.sha256);
  json("bytes", file.bytes);
}

// A shard: the entities of one kind and language within a range of ids.
struct CatalogRange {
  std::string kind, locale;
  std::int64_t minId = 0, maxId = 0;
  CatalogFile file;
};
void Fields(auto& json, CatalogRange& range) {
  json("kind", range.kind);
  json("locale", range.locale);
  json("min_id", range.minId);
  json("max_id", range.maxId);
  json("file", range.file);
}

// Tells which database contains which entities.
struct CatalogDescriptor {
  int schemaVersion = 0;
  CatalogFile shared;
  std::vector<CatalogRange> shards;  // sorted by kind, locale and id

  // Requires a valid descriptor. Returns null when no shard covers the id.
  const CatalogRange* Find(std::string_view kind, std::string_view locale, std::int64_t id) const;
};
void Fields(auto& json, CatalogDescriptor& descriptor) {
  json("schema_version", descriptor.schemaVersion);
  json("shared", descriptor.shared);
  json("shards", descriptor.shards);
}

void ValidateDescriptor(const CatalogDescriptor& descriptor);
void ValidateFile(const CatalogFile& file);

}  // namespace orvessa
