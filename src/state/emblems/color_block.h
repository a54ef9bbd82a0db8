#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// The 4 x 4 pixels of a block, row by row from the top. Invisible pixels do not affect its colours.
struct ColorBlock {
  struct Pixel {
    int r = 0, g = 0, b = 0;
  };
  std::array<Pixel, 16> pixels;
  std::uint16_t visible = 0;  // bit 4 * row + column
};

// Writes the 8 colour bytes that DXT1 and DXT3 blocks share. The same block always gives the same bytes. Any thread.
void EncodeColor(const ColorBlock& block, std::span<Byte, 8> output);

}  // namespace orvessa
