#pragma once

#include <vector>

namespace orvessa {

// Rain, wind, thunder and surf, made from noise: one channel, and the same samples every time. All but the thunder
// loop without a seam. Any thread.
struct WeatherSounds {
  using Samples = std::vector<float>;

  static Samples Rain(int rate);
  static Samples Wind(int rate);
  static Samples Thunder(int rate, int variant);
  static Samples Surf(int rate);
  // Scales the samples so that the loudest is `peak`.
  static Samples Normalize(Samples samples, float peak);
};

}  // namespace orvessa
