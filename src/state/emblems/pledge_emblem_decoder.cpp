/*
 * Turns a DDS file into RGBA pixels with the bottom row first. Decode checks the header and the
 * size, then hands the file to DecodeBlocks for DXT compression or to DecodePixels for 32-bit
 * pixels. Both call RequireRoom before they allocate or read pixel data, so the loops after it
 * need no bounds checks of their own. Whatever does not fit ends in a DataError.
 */
#include "state/emblems/pledge_emblem_decoder.h"

#include <array>
#include <bit>
#include <cstdint>

#include "runtime/errors.h"
#include "state/emblems/dds_header.h"

namespace orvessa {
namespace {

using Rgba = std::array<Byte, 4>;
using Block = std::array<Rgba, 16>;

enum class Coding { Dxt1, Dxt3, Dxt5 };

std::uint32_t Field(ByteSpan dds, DdsHeader::Field field) { return ReadLittle<std::uint32_t>(dds, std::size_t(field)); }

// Builds a palette of four colours and looks up each pixel's 2-bit index in it. It also sets every
// alpha value, so the alpha decoders must run after it.
void DecodeColor(ByteSpan bytes, bool opaque, Block& block) {
  const auto first = ReadLittle<std::uint16_t>(bytes, 0), second = ReadLittle<std::uint16_t>(bytes, 2);
  const auto wide = [](std::uint16_t color) {
    const int r = color >> 11, g = color >> 5 & 63, b = color & 31;
    return std::array{r << 3 | r >> 2, g << 2 | g >> 4, b << 3 | b >> 2};
  };
  const auto a = wide(first), b = wide(second);
  std::array<Rgba, 4> palette{};
  for (std::size_t i = 0; i < 3; ++i) {
    // The order of the ends matters only in DXT1: unless the first is larger, entry 2 is their
    // average and entry 3 is transparent black. DXT3 and DXT5 pass `opaque` and have four colours
    // in either order.
    const bool four = opaque || first > second;
    palette[0][i] = Byte(a[i]);
    palette[1][i] = Byte(b[i]);
    palette[2][i] = Byte(four ? (2 * a[i] + b[i]) / 3 : (a[i] + b[i]) / 2);
    palette[3][i] = Byte(four ? (a[i] + 2 * b[i]) / 3 : 0);
    palette[0][3] = palette[1][3] = palette[2][3] = 255;
    palette[3][3] = four ? 255 : 0;
  }
  const auto indices = ReadLittle<std::uint32_t>(bytes, 4);
  for (std::size_t i = 0; i < 16; ++i) block[i] = palette[indices >> 2 * i & 3];
}

void DecodeExplicitAlpha(ByteSpan bytes, Block& block) {
  // Each byte holds two pixels, the first in its low half. The factor 17 stretches 0 to 15 over 0
  // to 255, so 8 becomes 136.
  for (std::size_t i = 0; i < 16; ++i) block[i][3] = Byte((bytes[i / 2] >> (i % 2 * 4) & 15) * 17);
}

void DecodeBlendedAlpha(ByteSpan bytes, Block& block) {
  const int first = bytes[0], second = bytes[1];
  std::array<int, 8> steps{first, second, 0, 0, 0, 0, 0, 255};
  const int last = first > second ? 7 : 5;
  // Fills the steps between the ends. For 255 and 0, `last` is 7 and the steps run from 6 * 255 /
  // 7 = 218 down to 36. If the first end is not larger, only entries 2 to 5 are blended, and 6 and
  // 7 stay 0 and 255.
  for (int i = 2; i <= last; ++i) steps[std::size_t(i)] = ((last + 1 - i) * first + (i - 1) * second) / last;
  // The shift drops the two end bytes and leaves 48 bits, three for each pixel.
  const std::uint64_t indices = ReadLittle<std::uint64_t>(bytes, 0) >> 16;
  for (std::size_t i = 0; i < 16; ++i) block[i][3] = Byte(steps[indices >> 3 * i & 7]);
}

void RequireRoom(ByteSpan dds, std::size_t contentBytes) {
  if (dds.size() < DdsHeader::Bytes + contentBytes) throw DataError("Truncated DDS emblem");
}

void DecodeBlocks(ByteSpan dds, PledgeEmblemDecoder::Picture& picture) {
  const std::uint32_t code = Field(dds, DdsHeader::FourCC);
  Coding coding;
  if (code == DdsHeader::Word("DXT1")) {
    coding = Coding::Dxt1;
  } else if (code == DdsHeader::Word("DXT3")) {
    coding = Coding::Dxt3;
  } else if (code == DdsHeader::Word("DXT5")) {
    coding = Coding::Dxt5;
  } else {
    throw DataError("Unsupported DDS emblem compression");
  }
  const std::size_t blockBytes = coding == Coding::Dxt1 ? 8 : 16;
  // Both sides are multiples of 4 by now, so the divisions are exact. A DXT3 file of 256 x 256
  // needs 64 * 64 * 16 = 65536 bytes after the header.
  RequireRoom(dds, std::size_t(picture.width / 4) * std::size_t(picture.height / 4) * blockBytes);

  picture.pixels.resize(std::size_t(picture.width) * std::size_t(picture.height) * 4);
  std::size_t at = DdsHeader::Bytes;
  for (int top = 0; top < picture.height; top += 4) {
    for (int left = 0; left < picture.width; left += 4, at += blockBytes) {
      const ByteSpan bytes = dds.subspan(at, blockBytes);
      Block block;
      // The colours are the last 8 bytes of a block. In DXT1 that is the whole block, while the
      // other two codings put alpha before them.
      DecodeColor(bytes.last(8), coding != Coding::Dxt1, block);
      if (coding == Coding::Dxt3) DecodeExplicitAlpha(bytes, block);
      if (coding == Coding::Dxt5) DecodeBlendedAlpha(bytes, block);
      for (int i = 0; i < 16; ++i) {
        // Turns the picture upside down: in a height of 16, the top row becomes row 15.
        const int row = picture.height - 1 - (top + i / 4);
        std::copy_n(block[std::size_t(i)].begin(), 4,
                    picture.pixels.begin() + std::ptrdiff_t(row * picture.width + left + i % 4) * 4);
      }
    }
  }
}

void DecodePixels(ByteSpan dds, PledgeEmblemDecoder::Picture& picture) {
  const std::size_t rowBytes = std::size_t(picture.width) * 4;
  RequireRoom(dds, rowBytes * std::size_t(picture.height));
  const bool hasAlpha = Field(dds, DdsHeader::FormatFlags) & DdsHeader::HasAlpha;
  // Without the alpha flag the mask counts as 0, and the pixels become opaque below.
  const std::array masks{Field(dds, DdsHeader::RedMask), Field(dds, DdsHeader::GreenMask),
                         Field(dds, DdsHeader::BlueMask), hasAlpha ? Field(dds, DdsHeader::AlphaMask) : 0};
  picture.pixels.reserve(rowBytes * std::size_t(picture.height));
  // Reads the rows from the last to the first, because the pixels are appended and the bottom row
  // must come first.
  for (int row = picture.height - 1; row >= 0; --row) {
    for (int column = 0; column < picture.width; ++column) {
      const auto word = ReadLittle<std::uint32_t>(
          dds, std::size_t(DdsHeader::Bytes) + std::size_t(row) * rowBytes + std::size_t(column) * 4);
      for (std::size_t i = 0; i < 4; ++i) {
        // A zero mask needs its own branch: countr_zero would return 32, and shifting a 32-bit
        // value that far is undefined. For a mask of 0x00FF0000 the shift is 16.
        if (masks[i] == 0) {
          picture.pixels.push_back(i == 3 ? 255 : 0);
        } else {
          picture.pixels.push_back(Byte((word & masks[i]) >> std::countr_zero(masks[i])));
        }
      }
    }
  }
}

}  // namespace

PledgeEmblemDecoder::Picture PledgeEmblemDecoder::Decode(ByteSpan dds) {
  // The length is compared first, since the other conditions read fields of the header.
  if (dds.size() < HeaderBytes || Field(dds, DdsHeader::Magic) != DdsHeader::Word("DDS ") ||
      Field(dds, DdsHeader::Size) != DdsHeader::SizeValue ||
      Field(dds, DdsHeader::FormatSize) != DdsHeader::FormatSizeValue)
    throw DataError("Not a DDS emblem");
  const std::uint32_t width = Field(dds, DdsHeader::Width), height = Field(dds, DdsHeader::Height);
  // Checked while still unsigned, so that a huge value cannot turn negative as an int. The limit
  // of 512 keeps a picture to 1048576 bytes, and DecodeBlocks relies on whole blocks of 4.
  for (const std::uint32_t side : {width, height}) {
    if (side < 4 || side > MaximumSide || side % 4 != 0) throw DataError("Unsupported DDS emblem size");
  }
  Picture picture{.width = int(width), .height = int(height)};
  const std::uint32_t flags = Field(dds, DdsHeader::FormatFlags);
  if (flags & DdsHeader::HasFourCC) {
    DecodeBlocks(dds, picture);
  } else if (flags & DdsHeader::HasRgb && Field(dds, DdsHeader::BitCount) == 32) {
    DecodePixels(dds, picture);
  } else {
    throw DataError("Unsupported DDS emblem format");
  }
  return picture;
}

}  // namespace orvessa
