#include "modelling/palette.h"

#include <gtest/gtest.h>

namespace modelling {
namespace {

TEST(Palette, AFacetFindsItsColourUnblurredInTheEncodedMips) {
  const std::vector<Raster> levels = MipChain(*Palette());
  for (int level = 0; level <= 2; ++level) {
    const std::string blocks = AstcBlocks(levels[level]);
    const int across = levels[level].width / 6;
    for (const uint32_t paint : {0x0f181cu, 0xb4533cu, 0x3a6f9eu, 0x86964au, 0xf2b867u, 0xffffffu}) {
      const Vec2 uv = PaletteUv(Rgb(paint));
      const auto* block =
          reinterpret_cast<const uint8_t*>(&blocks[16 * (int((1 - uv.y) * across) * across + int(uv.x * across))]);
      // A block of one colour begins with these bytes, and ends with its four channels of 16 bits.
      EXPECT_EQ(block[0] | block[1] << 8, 0xfdfc);
      EXPECT_EQ(uint32_t(block[9] << 16 | block[11] << 8 | block[13]), paint) << "mip " << level;
    }
  }
}

}  // namespace
}  // namespace modelling
