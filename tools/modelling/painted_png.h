#pragma once

#include <functional>

#include "modelling/base.h"
#include "modelling/output.h"

namespace modelling {

/// Gets u and v from 0 to 1, v downwards, and gives the numbers to store.
using Painter = std::function<Vec4(Vec2)>;

inline std::string PaintedPng(int width, int height, const Painter& paint) {
  std::vector<uint8_t> rgba;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const Vec4 texel = paint((Vec2(x, y) + 0.5f) / Vec2(width, height));
      for (int i = 0; i < 4; ++i) rgba.push_back(uint8_t(std::lround(255 * Saturate(texel[i]))));
    }
  }
  return EncodePng(width, height, rgba);
}

}  // namespace modelling
