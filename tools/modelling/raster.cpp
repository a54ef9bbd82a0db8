/*
 * Makes mip levels and encodes pictures as ASTC blocks. MipChain halves each level from the one
 * before, and AstcFile puts a header before the blocks from AstcBlocks. All encoding goes through
 * one Encoder, built on first use, whose context is guarded by a mutex: callers on several threads
 * take turns, while a large picture is itself split among threads.
 */
#include "modelling/raster.h"

#include <astcenc.h>

#include <algorithm>
#include <future>
#include <memory>
#include <mutex>
#include <stdexcept>

#include "modelling/base.h"

namespace modelling {
namespace {

constexpr int BlockSide = 6, BlockBytes = 16;

Raster Halved(const Raster& large) {
  static const auto toLight = [] {
    std::array<float, 256> table;
    for (int i = 0; i < 256; ++i) table[i] = ToLinear(i / 255.0f);
    return table;
  }();
  Raster small{std::max(1, large.width / 2), std::max(1, large.height / 2)};
  for (int y = 0; y < small.height; ++y) {
    for (int x = 0; x < small.width; ++x) {
      Vec3 weighted(0), plain(0);
      float alpha = 0, count = 0;
      // The bounds share out every source pixel even at odd sizes: a width of 5 becomes 2, from
      // columns 0 to 1 and 2 to 4.
      for (int v = y * large.height / small.height; v < (y + 1) * large.height / small.height; ++v) {
        for (int u = x * large.width / small.width; u < (x + 1) * large.width / small.width; ++u) {
          const uint8_t* pixel = &large.rgba[4 * (size_t(v) * large.width + u)];
          const Vec3 light(toLight[pixel[0]], toLight[pixel[1]], toLight[pixel[2]]);
          weighted += light * float(pixel[3]), plain += light, alpha += pixel[3], ++count;
        }
      }
      // Weighting by alpha keeps the hidden colour of transparent pixels from bleeding into the
      // edges. Where all are transparent the plain mean avoids dividing by zero.
      const Vec3 light = alpha > 0 ? weighted / alpha : plain / count;
      for (int i = 0; i < 3; ++i) small.rgba.push_back(uint8_t(std::lround(255 * ToShown(light[i]))));
      small.rgba.push_back(uint8_t(std::lround(alpha / count)));
    }
  }
  return small;
}

void Check(astcenc_error status) {
  if (status != ASTCENC_SUCCESS) throw std::runtime_error(std::string("ASTC: ") + astcenc_get_error_string(status));
}

/// Shared, because building its tables takes longer than encoding a small picture.
class Encoder {
 public:
  Encoder() {
    astcenc_config config;
    Check(astcenc_config_init(ASTCENC_PRF_LDR_SRGB, BlockSide, BlockSide, 1, ASTCENC_PRE_MEDIUM, 0, &config));
    Check(astcenc_context_alloc(&config, MostThreads, &context));
  }
  ~Encoder() { astcenc_context_free(context); }

  std::string Encode(const Raster& picture) {
    // Rounds up, so that a side of 7 pixels takes 2 blocks.
    const auto blocksOf = [](int side) { return size_t(side + BlockSide - 1) / BlockSide; };
    std::string blocks(blocksOf(picture.width) * blocksOf(picture.height) * BlockBytes, '\0');
    void* pixels = const_cast<uint8_t*>(picture.rgba.data());
    astcenc_image image{unsigned(picture.width), unsigned(picture.height), 1, ASTCENC_TYPE_U8, &pixels};
    const astcenc_swizzle asItIs{ASTCENC_SWZ_R, ASTCENC_SWZ_G, ASTCENC_SWZ_B, ASTCENC_SWZ_A};
    const auto work = [&](unsigned thread) {
      Check(astcenc_compress_image(context, &image, &asItIs, reinterpret_cast<uint8_t*>(blocks.data()), blocks.size(),
                                   thread));
    };
    // The context holds the state of one picture at a time, so the lock lasts until the reset.
    const std::lock_guard lock(gate);
    std::vector<std::future<void>> others;
    // 65536 bytes are 4096 blocks, or 384 x 384 pixels; only larger pictures are worth starting
    // threads for.
    if (blocks.size() > BytesWorthThreads) {
      for (unsigned thread = 1; thread < MostThreads; ++thread)
        others.push_back(std::async(std::launch::async, work, thread));
    }
    work(0);
    // get() waits for each thread and rethrows its error. All must be done before the reset,
    // without which the context would not take another picture.
    for (auto& other : others) other.get();
    Check(astcenc_compress_reset(context));
    return blocks;
  }

 private:
  static constexpr unsigned MostThreads = 4;
  static constexpr size_t BytesWorthThreads = 65536;

  astcenc_context* context = nullptr;
  std::mutex gate;
};

}  // namespace

std::vector<Raster> MipChain(Raster picture) {
  std::vector<Raster> levels{std::move(picture)};
  while (levels.back().width > 1 || levels.back().height > 1) levels.push_back(Halved(levels.back()));
  return levels;
}

Raster UpsideDown(const Raster& picture) {
  Raster turned{picture.width, picture.height};
  const size_t row = 4 * size_t(picture.width);
  // Tests before it decrements, because an unsigned `y` would wrap round below 0.
  for (size_t y = picture.height; y-- > 0;)
    turned.rgba.insert(turned.rgba.end(), picture.rgba.begin() + y * row, picture.rgba.begin() + (y + 1) * row);
  return turned;
}

std::string AstcBlocks(const Raster& picture) {
  // Without this check the encoder could read past the end of the pixels.
  if (picture.rgba.empty() || picture.rgba.size() != 4 * size_t(picture.width) * picture.height)
    throw std::invalid_argument("A picture's pixels do not fit its size");
  static Encoder encoder;
  return encoder.Encode(picture);
}

std::string AstcFile(const Raster& picture) {
  std::string header = {'\x13', '\xab', '\xa1', '\x5c', BlockSide, BlockSide, 1};
  // Each size takes three bytes, the lowest first: 768 is 0x300 and gives 0, 3, 0.
  for (const int side : {picture.width, picture.height, 1}) header += {char(side), char(side >> 8), char(side >> 16)};
  return header + AstcBlocks(picture);
}

}  // namespace modelling
