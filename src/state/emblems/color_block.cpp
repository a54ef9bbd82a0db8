/*
 * Compresses the visible colours of a 4 x 4 block into two 5-6-5 end colours and sixteen 2-bit
 * indices. EncodeColor passes a block with at least one visible pixel to BlockFitter, which places
 * the ends along the main axis of the colours and gives each pixel its nearest palette entry. It
 * then solves once for ends that suit those indices better, and keeps the fit with the smaller
 * error. Invisible pixels are left out of every sum and keep index 0.
 */
#include "state/emblems/color_block.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <optional>
#include <utility>

namespace orvessa {
namespace {

constexpr float Tiny = 1e-6f, SmallestDeterminant = 1e-4f;
constexpr int PowerSteps = 6;

struct Rgb {
  float r = 0, g = 0, b = 0;

  Rgb operator+(Rgb o) const { return {r + o.r, g + o.g, b + o.b}; }
  Rgb operator-(Rgb o) const { return {r - o.r, g - o.g, b - o.b}; }
  Rgb operator*(float f) const { return {r * f, g * f, b * f}; }
  Rgb operator/(float f) const { return {r / f, g / f, b / f}; }
  float Largest() const { return std::max({std::abs(r), std::abs(g), std::abs(b)}); }
};
float Dot(Rgb a, Rgb b) { return a.r * b.r + a.g * b.g + a.b * b.b; }

Rgb ColorOf(const ColorBlock::Pixel& pixel) { return {float(pixel.r), float(pixel.g), float(pixel.b)}; }

// Rounds a channel of 0 to 255 to the nearest of 0 to `steps`: 128 in 31 steps gives 15.56 + 0.5,
// hence 16. The inner clamp must precede the cast, because the fitted ends can lie outside 0 to
// 255 and a float too large for an int has no defined conversion.
int Quantize(float value, int steps) {
  return std::clamp(int(std::clamp(value * float(steps) / 255 + 0.5f, -1.0f, float(steps) + 1)), 0, steps);
}
std::uint16_t Pack(Rgb c) {
  return std::uint16_t(Quantize(c.r, 31) << 11 | Quantize(c.g, 63) << 5 | Quantize(c.b, 31));
}
// Repeats the high bits in the low ones, so that the full range is reached: 31 becomes 248 | 7 =
// 255. The emblem decoder widens colours in the same way, so errors are measured against what it
// shows.
ColorBlock::Pixel Unpack(std::uint16_t packed) {
  const int r = packed >> 11, g = packed >> 5 & 63, b = packed & 31;
  return {r << 3 | r >> 2, g << 2 | g >> 4, b << 3 | b >> 2};
}

int Distance(const ColorBlock::Pixel& a, const ColorBlock::Pixel& b) {
  const int r = a.r - b.r, g = a.g - b.g, blue = a.b - b.b;
  return 3 * r * r + 4 * g * g + 2 * blue * blue;
}

struct Fitted {
  std::uint16_t first = 0, second = 0;
  std::array<int, 16> indices{};
  std::int64_t error = 0;
};

class BlockFitter {
 public:
  explicit BlockFitter(const ColorBlock& block) : block(block) {}

  // Rounding to 5-6-5 can make the refined ends worse than the first ones, so they win only with a
  // strictly smaller error.
  Fitted Best() const {
    const auto [high, low] = Extremes();
    const Fitted fitted = Fit(high, low);
    const std::optional<Fitted> refined = Refine(fitted);
    return refined && refined->error < fitted.error ? *refined : fitted;
  }

 private:
  template <class F>
  void ForVisible(F visit) const {
    for (int i = 0; i < 16; ++i) {
      if (block.visible >> i & 1) visit(i, block.pixels[i]);
    }
  }

  // The two ends of the line through the colours along which they differ most.
  std::pair<std::uint16_t, std::uint16_t> Extremes() const {
    // Needs at least one visible pixel, or the mean would be divided by zero. EncodeColor returns
    // early for an empty block.
    Rgb mean;
    int count = 0;
    ForVisible([&](int, const auto& pixel) { mean = mean + ColorOf(pixel), ++count; });
    mean = mean / float(count);
    std::array<Rgb, 3> covariance{};
    ForVisible([&](int, const auto& pixel) {
      const Rgb d = ColorOf(pixel) - mean;
      covariance[0] = covariance[0] + d * d.r;
      covariance[1] = covariance[1] + d * d.g;
      covariance[2] = covariance[2] + d * d.b;
    });

    const Rgb axis = PrincipalAxis(covariance);
    float high = -FLT_MAX, low = FLT_MAX;
    ForVisible([&](int, const auto& pixel) {
      const float t = Dot(ColorOf(pixel) - mean, axis);
      high = std::max(high, t);
      low = std::min(low, t);
    });
    // The axis is not of unit length, so the projections are divided by its squared length. For
    // red and green the axis is (1, -1, 0): red projects to 255, and 255 / 2 along the axis from
    // the mean (127.5, 127.5, 0) leads back to (255, 0, 0).
    float length = Dot(axis, axis);
    if (length < Tiny) high = low = 0, length = 1;
    return {Pack(mean + axis * high / length), Pack(mean + axis * low / length)};
  }

  // Power iteration: each multiplication by the covariance turns the axis towards the direction of
  // greatest variance. Dividing by the largest component keeps the numbers from growing.
  static Rgb PrincipalAxis(const std::array<Rgb, 3>& covariance) {
    Rgb axis{1, 1, 1};
    for (int step = 0; step < PowerSteps; ++step) {
      Rgb next{Dot(covariance[0], axis), Dot(covariance[1], axis), Dot(covariance[2], axis)};
      if (next.Largest() < Tiny) {
        if (step > 0) break;
        // Two colours of equal sums, such as red beside green, lie at right angles to the first guess.
        const std::array variances{covariance[0].r, covariance[1].g, covariance[2].b};
        // The row of the channel that varies most is zero only if all colours are equal. In that
        // case the first guess stays, and both ends fall on the mean.
        next = covariance[std::size_t(std::ranges::max_element(variances) - variances.begin())];
        if (next.Largest() < Tiny) break;
      }
      axis = next / next.Largest();
    }
    return axis;
  }

  Fitted Fit(std::uint16_t first, std::uint16_t second) const {
    // The larger value goes first, because DXT1 otherwise reads the block as three colours and a
    // transparent one.
    Fitted result{std::max(first, second), std::min(first, second)};
    const ColorBlock::Pixel a = Unpack(result.first), b = Unpack(result.second);
    const std::array<ColorBlock::Pixel, 4> palette{a,
                                                   b,
                                                   {(2 * a.r + b.r) / 3, (2 * a.g + b.g) / 3, (2 * a.b + b.b) / 3},
                                                   {(a.r + 2 * b.r) / 3, (a.g + 2 * b.g) / 3, (a.b + 2 * b.b) / 3}};
    // Equal ends select that three-colour mode too, where index 3 is transparent, so only index 0
    // may be used.
    const int choices = result.first == result.second ? 1 : 4;
    ForVisible([&](int i, const auto& pixel) {
      int nearest = Distance(pixel, palette[0]);
      for (int choice = 1; choice < choices; ++choice) {
        if (const int distance = Distance(pixel, palette[choice]); distance < nearest) {
          nearest = distance;
          result.indices[i] = choice;
        }
      }
      result.error += nearest;
    });
    return result;
  }

  // Returns the end colours that suit the chosen indices best, by least squares. Returns nothing when the indices do
  // not determine them.
  std::optional<Fitted> Refine(const Fitted& fitted) const {
    // The share of the first end in each palette entry. The order must match the palette in Fit.
    constexpr std::array Weights{1.0f, 0.0f, 2.0f / 3, 1.0f / 3};
    float aa = 0, ab = 0, bb = 0;
    Rgb ax, bx;
    ForVisible([&](int i, const auto& pixel) {
      const float a = Weights[fitted.indices[i]], b = 1 - a;
      aa += a * a, ab += a * b, bb += b * b;
      ax = ax + ColorOf(pixel) * a;
      bx = bx + ColorOf(pixel) * b;
    });
    // Solves the two normal equations. With eight pixels on each end, aa = bb = 8 and ab = 0, so
    // each new end is the average of its eight pixels. When all pixels share one index, the
    // determinant is 0 and no single solution exists.
    const float determinant = aa * bb - ab * ab;
    if (std::abs(determinant) < SmallestDeterminant) return {};
    return Fit(Pack((ax * bb - bx * ab) / determinant), Pack((bx * aa - ax * ab) / determinant));
  }

  const ColorBlock& block;
};

}  // namespace

void EncodeColor(const ColorBlock& block, std::span<Byte, 8> output) {
  std::ranges::fill(output, Byte(0));
  if (block.visible == 0) return;
  const Fitted best = BlockFitter(block).Best();
  std::uint32_t bits = 0;
  // Pixel i takes bits 2 * i and 2 * i + 1, so the first pixel lies in the lowest bits.
  for (int i = 0; i < 16; ++i) bits |= std::uint32_t(best.indices[i]) << 2 * i;
  WriteLittle(output, 0, best.first);
  WriteLittle(output, 2, best.second);
  WriteLittle(output, 4, bits);
}

}  // namespace orvessa
