/*
 * Checks the manifest and atlases of the UI and extracts texture data from ASTC containers.
 * ValidateManifest returns the table of blobs that ValidateAtlas needs to resolve the mips of its
 * pages, so it comes first. The sizes expected of a mip and the sizes accepted when its container
 * is read both come from PayloadBytes, so the two checks cannot drift apart.
 */
#include "content/delivery/ui_delivery_data.h"

#include <algorithm>
#include <bit>
#include <unordered_map>
#include <unordered_set>

#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

constexpr std::string_view Encoding = "ASTC-6x6-sRGB", TopLeft = "top-left";
constexpr std::size_t MaxBlobs = 100'000, MaxAtlases = 256, MaxGlyphTables = 256, MaxPages = 4096, MaxSprites = 200'000;
// Also keeps payload sizes within an int: 8192 pixels are 1366 blocks, and 1366 * 1366 * 16 is
// 29,855,296 bytes.
constexpr int MaxSide = 8192;
constexpr int BlockSide = 6, BlockBytes = 16, HeaderBytes = 16;
constexpr Byte HeaderStart[] = {0x13, 0xAB, 0xA1, 0x5C, BlockSide, BlockSide, 1};
// Three sizes of three bytes each follow the seven fixed bytes: 7 + 3 * 3 = 16, which is
// HeaderBytes.
constexpr std::size_t WidthAt = 7, HeightAt = 10, DepthAt = 13;

// The member pointer selects the blob to check, so atlases and glyph tables share one loop. Ids
// must be unique within one list, but an atlas and a glyph table may have the same id.
template <class Entry>
void ValidateEntries(const std::vector<Entry>& entries, DeliveredFile Entry::* blob, const BlobTable& blobs,
                     const char* idError) {
  std::unordered_set<std::string_view> ids;
  for (const Entry& entry : entries) {
    Demand(!entry.id.empty() && ids.insert(entry.id).second, idError);
    ValidateReference(entry.*blob, blobs);
  }
}

// Adds in 64 bits, so large values cannot wrap around and seem to fit. A span may touch the edge:
// with a side of 256, start 200 and length 56 pass, length 57 does not.
bool Spans(std::int64_t start, std::int64_t length, int side) {
  return start >= 0 && length >= 1 && start + length <= side;
}

// Verifies the bytes before it interprets them. The length is compared first, so the header reads
// after it stay inside the container. The result is a view into the container and is valid only as
// long as that is.
ByteSpan VerifiedPayload(ByteSpan container, const DeliveredFile& blob, int width, int height) {
  using Data = UIDeliveryData;
  VerifyBytes(container, blob);
  Demand(std::ssize(container) == Data::PayloadBytes(width, height) + HeaderBytes &&
             std::ranges::equal(container.first(std::size(HeaderStart)), HeaderStart) &&
             Data::Dimension(container, WidthAt) == width && Data::Dimension(container, HeightAt) == height &&
             Data::Dimension(container, DepthAt) == 1,
         "Invalid ASTC 6x6 dimensions, profile or payload");
  return container.subspan(HeaderBytes);
}

}  // namespace

BlobTable UIDeliveryData::ValidateManifest(const UIDeliveryManifest& manifest) {
  Demand(manifest.schemaVersion == 1 && IsHash(manifest.version) && IsHash(manifest.sourceManifestSha256) &&
             manifest.textureEncoding == Encoding && manifest.coordinateOrigin == TopLeft &&
             manifest.blobs.size() <= MaxBlobs && !manifest.atlases.empty() && manifest.atlases.size() <= MaxAtlases &&
             manifest.glyphTables.size() <= MaxGlyphTables,
         "Invalid UI delivery manifest");
  BlobTable blobs;
  std::int64_t total = 0;
  for (const DeliveredFile& blob : manifest.blobs) {
    ValidateBlob(blob);
    Demand(blobs.emplace(blob.sha256, blob).second, "Duplicate UI blob");
    total += blob.bytes;
  }
  // Repeated blobs have been refused above, so one that several entries share counts once in the
  // total.
  Demand(total == manifest.bytes, "UI delivery byte total differs");
  ValidateEntries(manifest.atlases, &UIAtlasReference::descriptor, blobs, "Invalid atlas ID");
  ValidateEntries(manifest.glyphTables, &UIGlyphReference::table, blobs, "Invalid glyph ID");
  return blobs;
}

void UIDeliveryData::ValidateAtlas(const UIAtlasDescriptor& atlas, const BlobTable& blobs) {
  Demand(atlas.schemaVersion == 2 && atlas.coordinateOrigin == TopLeft && atlas.deliveryTextureEncoding == Encoding &&
             atlas.srgb && IsHash(atlas.sourceAtlasSha256) && !atlas.pages.empty() && atlas.pages.size() <= MaxPages &&
             atlas.sprites.size() <= MaxSprites && atlas.maxRecommendedMip == 0,
         "Invalid UI atlas descriptor or unsupported sampling policy");
  // Keyed by the page's own number, because sprites refer to that and not to its position. The
  // numbers need not be consecutive.
  std::unordered_map<int, const UIAtlasPage*> pages;
  for (const UIAtlasPage& page : atlas.pages) {
    Demand(page.page >= 0 && pages.emplace(page.page, &page).second, "Duplicate or invalid UI page");
    // Runs before the sprites are checked, so the width and height they are measured against are
    // known to be within limits.
    ValidatePage(page);
    for (const UIAtlasMip& mip : page.astcMips) ValidateReference(mip.blob, blobs);
  }
  for (const UIAtlasSprite& sprite : atlas.sprites) {
    const auto page = pages.find(sprite.page);
    Demand(!sprite.name.empty() && page != pages.end() && Spans(sprite.x, sprite.width, page->second->width) &&
               Spans(sprite.y, sprite.height, page->second->height),
           "Invalid UI sprite rectangle");
  }
}

void UIDeliveryData::ValidatePage(const UIAtlasPage& page) {
  Demand(std::ssize(page.astcMips) == MipCount(page.width, page.height), "Incomplete ASTC mip chain");
  for (int level = 0; const UIAtlasMip& mip : page.astcMips) {
    // Compares first and counts up afterwards. The levels therefore run from 0 without gaps, which
    // keeps the shifts below within the width of an int.
    Demand(mip.level == level++, "Noncontiguous ASTC mip levels");
    ValidateBlob(mip.blob);
    // Each level halves the sides, rounding down but not below 1. A page of 256 x 64 has 2 x 1
    // pixels at level 7, which is one block: 16 bytes and a header of 16.
    const int payload = PayloadBytes(std::max(1, page.width >> mip.level), std::max(1, page.height >> mip.level));
    Demand(mip.blob.bytes == payload + HeaderBytes, "ASTC mip byte size differs from dimensions");
  }
}

// The bit width of the longer side is the number of halvings down to 1, counting the full size:
// 256 and 300 both give 9. Sides outside 1 to MaxSide throw.
int UIDeliveryData::MipCount(int width, int height) {
  Demand(std::min(width, height) >= 1 && std::max(width, height) <= MaxSide, "UI page dimensions exceed limits");
  return static_cast<int>(std::bit_width(static_cast<unsigned>(std::max(width, height))));
}

int UIDeliveryData::PayloadBytes(int width, int height) {
  // Called for its range check alone; the count is not needed.
  MipCount(width, height);
  // Rounds up, since a partly covered block is stored whole. A mip of 100 x 50 takes 17 * 9
  // blocks, or 2448 bytes.
  const auto blocks = [](int side) { return (side + BlockSide - 1) / BlockSide; };
  return blocks(width) * blocks(height) * BlockBytes;
}

// Joins the low two bytes and the third one into a 24-bit number: 2C 01 00 gives 300. Three bytes
// must be present from `offset` on.
int UIDeliveryData::Dimension(ByteSpan data, std::size_t offset) {
  return ReadLittle<std::uint16_t>(data, offset) | ReadLittle<Byte>(data, offset + 2) << 16;
}

// Returns a copy, which may outlive the container. CopyASTCPayload avoids the allocation when the
// caller already has memory.
Bytes UIDeliveryData::ReadASTCPayload(ByteSpan container, const DeliveredFile& blob, int width, int height) {
  const ByteSpan payload = VerifiedPayload(container, blob, width, height);
  return Bytes(payload.begin(), payload.end());
}

int UIDeliveryData::CopyASTCPayload(ByteSpan container, const DeliveredFile& blob, int width, int height,
                                    std::span<Byte> destination) {
  const ByteSpan payload = VerifiedPayload(container, blob, width, height);
  // Tested before copying, so a destination that is too short stays as it was. In a longer one the
  // bytes after the returned count are left alone.
  if (destination.size() < payload.size()) throw RangeError("The destination is too short", "destination");
  std::ranges::copy(payload, destination.begin());
  return static_cast<int>(payload.size());
}

}  // namespace orvessa
