#pragma once

#include <array>
#include <cstdint>

#include "ui/base.h"

namespace orvessa {

/// A linear congruential generator: the background looks the same at every start.
struct ParallaxRandom {
  uint32_t seed;

  uint32_t NextBits() { return seed = seed * 1664525u + 1013904223u; }
  /// From 0 to 1.
  float Next() { return float(NextBits()) / 4294967296.0f; }
};

/// Thin streaks of air that drift across the stage of the sign-in, from the right to the left.
class ParallaxAir final : public Element {
 public:
  struct Wisp {
    float x, y, length, drift, alpha, width;
    bool gleam;
  };

  ParallaxAir();

  void Tick(float seconds);
  const auto& Wisps() const { return wisps; }

 protected:
  void PaintContent(PaintContext& context) override;

 private:
  float NextHeight();

  ParallaxRandom random{912733};
  std::array<Wisp, 45> wisps;
};

}  // namespace orvessa
