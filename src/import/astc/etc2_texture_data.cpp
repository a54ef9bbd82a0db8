/*
 * Wraps ETC2 blocks in a KTX1 container and unwraps them again, for a single fixed header layout.
 * HeaderFor builds the expected header for the given dimensions. Container writes it, and Read
 * compares the input with it instead of interpreting the fields, so any other layout is refused.
 * Both take the payload size from PayloadBytes.
 */
#include "import/astc/etc2_texture_data.h"

#include <algorithm>

#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

using namespace std::string_view_literals;

// The sv suffix keeps the zero bytes inside and at the end of the orientation text, which then has
// 23 bytes and fills offsets 68 to 90.
constexpr std::string_view Identifier = "\xABKTX 11\xBB\r\n\x1A\n"sv, Orientation = "KTXorientation\0S=r,T=d\0"sv;
constexpr std::uint32_t Endianness = 0x04030201, Format = 0x9279, BaseFormat = 0x1908;
constexpr int LargestSide = 16'384, MostBlocks = 2'097'152;

// Offsets of the header's parts.
constexpr std::size_t LayoutAt = 12, LengthsAt = 60, OrientationAt = 68, PaddingAt = 91, SizeAt = 92;
constexpr std::size_t PayloadAt = ETC2TextureData::HeaderBytes;

// Returns everything before the size of the payload.
Bytes HeaderFor(int width, int height) {
  // These 14 words fill offsets 12 to 67. The last two are lengths: 92 - 60 - 4 = 28 bytes of
  // metadata, made up of a 4-byte length, 23 bytes of text and one byte of padding.
  const std::uint32_t words[] = {Endianness,
                                 0,
                                 1,
                                 0,
                                 Format,
                                 BaseFormat,
                                 std::uint32_t(width),
                                 std::uint32_t(height),
                                 0,
                                 0,
                                 1,
                                 1,
                                 SizeAt - LengthsAt - 4,
                                 Orientation.size()};
  Bytes header = ToBytes(Identifier);
  // Fills the rest with zeros, which also provides the padding byte that Read compares.
  header.resize(PayloadAt);
  for (std::size_t i = 0; i < std::size(words); ++i) WriteLittle(header, LayoutAt + 4 * i, words[i]);
  std::ranges::copy(Orientation, header.begin() + OrientationAt);
  return header;
}

}  // namespace

// Sides are rounded up to whole 4x4 blocks of 16 bytes: 5x4 pixels need 2 blocks, or 32 bytes.
// Limiting the sides first keeps the multiplication within int.
int ETC2TextureData::PayloadBytes(int width, int height) {
  Demand(std::min(width, height) >= 1 && std::max(width, height) <= LargestSide, "Invalid ETC2 dimensions");
  const int blocks = ((width + 3) / 4) * ((height + 3) / 4);
  Demand(blocks <= MostBlocks, "ETC2 payload exceeds limit");
  return blocks * 16;
}

Bytes ETC2TextureData::Read(ByteSpan container, const DeliveredFile& blob, int width, int height) {
  ValidateBlob(blob);
  // This length suffices for the comparisons up to offset 68. The later fields are read only after
  // the second length check.
  Demand(container.size() >= OrientationAt && std::ssize(container) == blob.bytes, "ETC2 container byte size differs");
  Demand(FastSha256::Hash(container).Matches(blob.sha256), "ETC2 container hash differs");
  const Bytes expected = HeaderFor(width, height);
  const auto agrees = [&](std::size_t from, std::size_t to) {
    return std::equal(expected.begin() + from, expected.begin() + to, container.begin() + from);
  };
  Demand(agrees(0, LayoutAt), "KTX1 identifier differs");
  Demand(agrees(LayoutAt, LengthsAt), "ETC2 KTX1 type/dimensions/mip layout differs");
  Demand(agrees(LengthsAt, OrientationAt), "ETC2 KTX1 orientation metadata differs");
  Demand(container.size() >= PayloadAt, "Truncated ETC2 orientation metadata");
  Demand(agrees(OrientationAt, PaddingAt), "ETC2 coordinate orientation differs");
  Demand(agrees(PaddingAt, SizeAt), "ETC2 metadata padding differs");
  const std::size_t size = PayloadBytes(width, height);
  // The stored size and the actual length must both fit the dimensions, so neither a short payload
  // nor trailing bytes pass.
  Demand(ReadLittle<std::uint32_t>(container, SizeAt) == size && container.size() == PayloadAt + size,
         "ETC2 mip payload/trailing bytes differ");
  return ToBytes(container.subspan(PayloadAt));
}

Bytes ETC2TextureData::Container(ByteSpan payload, int width, int height) {
  // Also refuses invalid dimensions before a header is built from them.
  Demand(std::ssize(payload) == PayloadBytes(width, height), "ETC2 block payload size differs");
  Bytes container = HeaderFor(width, height);
  WriteLittle<std::uint32_t>(container, SizeAt, payload.size());
  container.insert(container.end(), payload.begin(), payload.end());
  return container;
}

}  // namespace orvessa
