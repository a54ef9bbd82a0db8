#pragma once

#include <functional>
#include <string>
#include <vector>

#include "modelling/base.h"
#include "modelling/raster.h"

namespace modelling {

/// Linear light, multiplied by alpha; the top row first.
struct Picture {
  Picture(int width, int height) : width(width), height(height), pixels(size_t(width) * height) {}

  Vec4& At(int x, int y) { return pixels[size_t(y) * width + x]; }
  const Vec4& At(int x, int y) const { return pixels[size_t(y) * width + x]; }
  /// Interpolates between pixels; those at the edges are repeated outside.
  Vec4 Sample(Vec2 point) const;
  Raster ToRaster() const;
  std::string Png() const;

  int width, height;
  std::vector<Vec4> pixels;
};

/// Runs `work` for 0 to count - 1, on several threads.
void InParallel(int count, const std::function<void(int)>& work);

/// `colorAt` gets the middle of each pixel, on several threads.
Picture Painted(int width, int height, const std::function<Vec4(Vec2)>& colorAt);

/// Smooth, from -1 to 1, with about one hill for each whole number.
float Noise(Vec2 point);

}  // namespace modelling
