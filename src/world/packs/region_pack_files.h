#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/cancel.h"
#include "runtime/files.h"
#include "world/packs/region_pack_data.h"

// Files of a pack on disk, in the folder "pack" of its region: a manifest and the file whose digest it holds. Any
// thread.
namespace orvessa {

struct RegionPackFile {
  static constexpr std::int64_t MaximumRegionBytes = 512 << 20;
  static constexpr std::string_view VerifiedSuffix = ".verified";

  std::string path, sha256;  // the path is relative to the content's root
  std::int64_t bytes = 0;
};
void Fields(auto& json, RegionPackFile& file) {
  json("path", file.path);
  json("sha256", file.sha256);
  json("bytes", file.bytes);
}

struct RegionPackManifest {
  static constexpr int ManifestSchema = 1, MaximumManifestBytes = 1 << 20;
  static constexpr std::string_view PackFolder = "/pack/", ManifestName = "pack.json", RegionFileName = "region.ovr";

  // Throws DataError unless the file is a manifest of that region.
  static RegionPackManifest Parse(ByteSpan file, std::string_view regionFolder);
  // Throws DataError when the file is not listed.
  const RegionPackFile& PackFile(std::string_view name) const;

  int schemaVersion = 0;
  std::string regionPath;
  std::optional<std::vector<RegionPackFile>> files;
};
void Fields(auto& json, RegionPackManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("region_path", manifest.regionPath);
  json("files", manifest.files);
}

struct ReadRegionPack {
  RegionPackData pack;
  bool verifiedBefore;
};

// Reads and verifies a pack; blocks. A verified file gets a marker beside it, which saves computing the digest again as
// long as the file is unchanged.
ReadRegionPack ReadRegion(const FilePath& root, const RegionPackFile& file, const CancelToken& token);

}  // namespace orvessa
