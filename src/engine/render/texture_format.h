#pragma once

#include <cstddef>

namespace engine {

// The numbers stand in cache keys: they never change.
enum class TextureFormat { Rgba8, R8, RgbaHalf, RgHalf, RgbaFloat, Etc2Rgba8, Astc4x4 = 48, Astc5x5, Astc6x6, Astc8x8 };

// The smallest piece of a format: one pixel, or a square of compressed ones. All of this is for any thread.
struct TextureBlock {
  int side, bytes;
};
TextureBlock BlockOf(TextureFormat format);
bool IsCompressed(TextureFormat format);
std::size_t PictureBytes(TextureFormat format, int width, int height);  // one level of one layer
int FullLevelCount(int width, int height);                              // down to 1 x 1

}  // namespace engine
