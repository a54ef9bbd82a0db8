#pragma once

#include <optional>
#include <string>
#include <vector>

#include "content/cache/delivered_file.h"

namespace orvessa {

// The blob contains ASTC blocks without a header: the largest level first, and the bottom row of each level first.
struct WorldMapImageEntry {
  std::int64_t RawBytes() const;

  std::string id;
  int width = 0, height = 0, mips = 0, block = 0;
  DeliveredFile blob;
};

// The manifest of a release of the kind "worldmap".
struct WorldMapImageManifest {
  static constexpr int MaximumImages = 256, MaximumSide = 4096, LongestId = 64;
  static constexpr int SmallestBlock = 4, LargestBlock = 6;
  static constexpr std::int64_t MaximumImageBytes = 16 << 20;

  // Throws DataError.
  void Validate() const;

  int schemaVersion = 0;
  std::string version;
  std::optional<std::vector<WorldMapImageEntry>> images;
};

void Fields(auto& json, WorldMapImageEntry& entry) {
  json("id", entry.id);
  json("width", entry.width);
  json("height", entry.height);
  json("mips", entry.mips);
  json("block", entry.block);
  json("blob", entry.blob);
}

void Fields(auto& json, WorldMapImageManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("version", manifest.version);
  json("images", manifest.images);
}

}  // namespace orvessa
