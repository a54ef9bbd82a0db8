/*
 * Works out storage sizes of pixel formats without touching the GPU; the byte count and the
 * compression test both rest on the one table in BlockOf, which throws for a value it does not
 * list.
 */
#include "engine/render/texture_format.h"

#include <algorithm>
#include <bit>

#include "engine/base.h"
#include "runtime/errors.h"

namespace engine {

TextureBlock BlockOf(TextureFormat format) {
  switch (format) {
    case TextureFormat::R8: return {1, 1};
    case TextureFormat::Rgba8:
    case TextureFormat::RgHalf: return {1, 4};
    case TextureFormat::RgbaHalf: return {1, 8};
    case TextureFormat::RgbaFloat: return {1, 16};
    case TextureFormat::Etc2Rgba8:
    case TextureFormat::Astc4x4: return {4, 16};
    case TextureFormat::Astc5x5: return {5, 16};
    case TextureFormat::Astc6x6: return {6, 16};
    case TextureFormat::Astc8x8: return {8, 16};
  }
  throw NotSupportedError("Unknown texture format");
}

bool IsCompressed(TextureFormat format) { return BlockOf(format).side > 1; }

std::size_t PictureBytes(TextureFormat format, int width, int height) {
  const TextureBlock block = BlockOf(format);
  // Rounds up, because a partly covered block is stored whole: 10 x 10 pixels of Astc4x4 take 3 x
  // 3 blocks of 16 bytes, 144 bytes in all.
  const auto blocks = [&](int pixels) { return (static_cast<std::size_t>(pixels) + block.side - 1) / block.side; };
  return blocks(width) * blocks(height) * block.bytes;
}

int FullLevelCount(int width, int height) {
  // The longer side decides: 256 and 300 both give 9 levels, and an empty picture still counts as
  // one.
  return static_cast<int>(std::bit_width(static_cast<unsigned>(std::max({width, height, 1}))));
}

}  // namespace engine
