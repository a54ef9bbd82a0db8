/*
 * Checks the image manifest before its entries are used, and computes how many bytes an image must
 * have from its size, levels and block side.
 */
#include "windows/map/world_map_image_manifest.h"

#include <set>

#include "content/trust/sha256_digest.h"
#include "engine/render/texture_format.h"
#include "runtime/text.h"

namespace orvessa {

std::int64_t WorldMapImageEntry::RawBytes() const {
  constexpr int BlockBytes = 16;
  std::int64_t bytes = 0;
  for (int level = 0; level < mips; ++level) {
    // Rounds up to whole blocks. A 10x10 image with 4x4 blocks and two levels has 3 * 3 and 2 * 2
    // blocks, so 144 + 64 = 208 bytes.
    const auto blocks = [&](int side) { return (std::max(1, side >> level) + block - 1) / block; };
    bytes += std::int64_t(blocks(width)) * blocks(height) * BlockBytes;
  }
  return bytes;
}

void WorldMapImageManifest::Validate() const {
  if (schemaVersion != 1 || !IsHash(version) || !images || std::ssize(*images) > MaximumImages)
    throw DataError("Invalid world map manifest");
  const auto within = [](std::int64_t value, int low, int high) { return value >= low && value <= high; };
  for (std::set<std::string_view> ids; const WorldMapImageEntry& image : *images) {
    // These ranges must hold before RawBytes is called below, since it divides by `block` and
    // shifts by the level.
    if (!within(Length16(image.id), 1, LongestId) || !ids.insert(image.id).second ||
        !within(image.width, 1, MaximumSide) || !within(image.height, 1, MaximumSide) ||
        !within(image.block, SmallestBlock, LargestBlock) ||
        !within(image.mips, 1, engine::FullLevelCount(image.width, image.height)))
      throw DataError("Invalid world map image");
    ValidateBlob(image.blob);
    // An exact match lets the upload cut the blob into levels without running past its end.
    if (image.blob.bytes > MaximumImageBytes || image.blob.bytes != image.RawBytes())
      throw DataError("World map image size differs: " + image.id);
  }
}

}  // namespace orvessa
