/*
 * Gives the byte offsets of the header fields in a DDS file and the values that the crest encoder
 * writes and the emblem decoder checks there.
 */
#pragma once

#include <cstdint>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// The fields of a DirectDraw Surface's header that emblems use.
struct DdsHeader {
  // The 4-byte magic and the 124 bytes that SizeValue states; the pixel data starts here.
  static constexpr int Bytes = 128;
  enum Field : int {
    Magic = 0,
    Size = 4,
    Flags = 8,
    Height = 12,
    Width = 16,
    LinearSize = 20,
    FormatSize = 76,
    FormatFlags = 80,
    FourCC = 84,
    BitCount = 88,
    RedMask = 92,
    GreenMask = 96,
    BlueMask = 100,
    AlphaMask = 104,
    Caps = 108,
  };
  static constexpr std::uint32_t SizeValue = 124, FormatSizeValue = 32;
  static constexpr std::uint32_t HasAlpha = 0x1, HasFourCC = 0x4, HasRgb = 0x40;

  // Puts the first character in the lowest byte, as a little-endian read of the file does: "DXT1"
  // becomes 0x31545844.
  static constexpr std::uint32_t Word(const char (&text)[5]) {
    return std::uint32_t(Byte(text[0]) | Byte(text[1]) << 8 | Byte(text[2]) << 16 | Byte(text[3]) << 24);
  }
};

}  // namespace orvessa
