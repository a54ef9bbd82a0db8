/*
 * Makes, reads and stores pictures. Painted fills the rows on several threads through InParallel,
 * and Png goes through ToRaster, which divides alpha out of the colours again and packs each
 * channel into a byte. Stored colours are multiplied by alpha, so they can be added and averaged
 * directly, which Sample and ColorAround rely on.
 */
#include "pictures/picture.h"

#include <algorithm>
#include <atomic>
#include <thread>

#include "modelling/output.h"

namespace modelling {
namespace {

/// The colour for a transparent pixel, taken from its neighbours, because it is blended in when the picture is scaled.
Vec3 ColorAround(const Picture& picture, int x, int y) {
  Vec4 sum = picture.At(x, y);
  if (sum.a > 0) return Vec3(sum) / sum.a;
  // Only a transparent pixel gets here. The sums are already weighted by alpha, so the more opaque
  // neighbours within two pixels count more; without any, the result is black.
  for (int row = std::max(y - 2, 0); row < std::min(y + 3, picture.height); ++row) {
    for (int column = std::max(x - 2, 0); column < std::min(x + 3, picture.width); ++column)
      sum += picture.At(column, row);
  }
  return sum.a > 0 ? Vec3(sum) / sum.a : Vec3();
}

}  // namespace

Vec4 Picture::Sample(Vec2 point) const {
  // The middle of a pixel lies at .5, so that goes off first. The upper limit keeps x + 1 inside:
  // at a width of 4, `at.x` ends at 2.999 and columns 2 and 3 are read. The picture must have at
  // least two pixels each way.
  const Vec2 at = glm::clamp(point - 0.5f, Vec2(0), Vec2(width, height) - 1.001f), share = glm::fract(at);
  const int x = int(at.x), y = int(at.y);
  return glm::mix(glm::mix(At(x, y), At(x + 1, y), share.x), glm::mix(At(x, y + 1), At(x + 1, y + 1), share.x),
                  share.y);
}

std::string Picture::Png() const { return EncodePng(width, height, ToRaster().rgba); }

Raster Picture::ToRaster() const {
  // An ordered dither keeps wide gradients free of bands, and still packs well.
  constexpr float Dither[2][2] = {{0.125f, 0.625f}, {0.875f, 0.375f}};
  std::vector<uint8_t> bytes(pixels.size() * 4);
  InParallel(height, [&](int y) {
    for (int x = 0; x < width; ++x) {
      const Vec3 color = ColorAround(*this, x, y);
      const Vec4 shown(ToShown(color.r), ToShown(color.g), ToShown(color.b), At(x, y).a);
      // The four offsets average 0.5, so cutting off the fraction rounds correctly on average:
      // 100.5 becomes 100 in two pixels of four and 101 in the others. Even 255 + 0.875 still ends
      // as 255.
      for (int i = 0; i < 4; ++i)
        bytes[(size_t(y) * width + x) * 4 + i] = uint8_t(Saturate(shown[i]) * 255 + Dither[y % 2][x % 2]);
    }
  });
  return {width, height, std::move(bytes)};
}

void InParallel(int count, const std::function<void(int)>& work) {
  std::atomic<int> next = 0;
  // Declared after `next`, so it is destroyed first. Its threads are joined then, which means that
  // the function returns only when all the work is done. `work` must not let an exception out,
  // because that would end the program.
  std::vector<std::jthread> threads;
  for (unsigned i = 0; i < std::clamp(std::thread::hardware_concurrency(), 1u, 8u); ++i) {
    threads.emplace_back([&] {
      for (int index = next++; index < count; index = next++) work(index);
    });
  }
}

Picture Painted(int width, int height, const std::function<Vec4(Vec2)>& colorAt) {
  Picture picture(width, height);
  InParallel(height, [&](int y) {
    for (int x = 0; x < width; ++x) picture.At(x, y) = colorAt(Vec2(x, y) + 0.5f);
  });
  return picture;
}

float Noise(Vec2 point) {
  const int x = int(std::floor(point.x)), y = int(std::floor(point.y));
  // The seed depends on the corner alone, so neighbouring cells use the same one for the corners
  // they share. Negative coordinates wrap round in the unsigned numbers.
  const auto at = [](int i, int j) { return Dice(uint32_t(i) * 7919u + uint32_t(j) * 104729u)(-1, 1); };
  const float u = Ease(0, 1, point.x - x), v = Ease(0, 1, point.y - y);
  return Mix(Mix(at(x, y), at(x + 1, y), u), Mix(at(x, y + 1), at(x + 1, y + 1), u), v);
}

}  // namespace modelling
