/*
 * Converts between float and 16-bit halves by assembling sign, exponent and fraction, draws random
 * numbers from a generator kept per thread, and holds the one throw that the checked templates of
 * the header share.
 */
#include "runtime/numbers.h"

#include <array>
#include <bit>

#include "runtime/bytes.h"

namespace runtime {
namespace {

constexpr std::uint16_t HalfSign = 0x8000, HalfInfinity = 0x7C00, HalfNan = 0x7E00;
constexpr int HalfFractionBits = 10, HalfLowestExponent = -14;

// SplitMix64.
std::uint64_t NextRandom() {
  // Seeded at the first draw in each thread, so drawing needs no lock.
  thread_local std::uint64_t state = [] {
    std::array<Byte, 8> seed;
    RandomBytes(seed);
    return std::bit_cast<std::uint64_t>(seed);
  }();
  std::uint64_t mixed = state += 0x9E3779B97F4A7C15;
  mixed = (mixed ^ (mixed >> 30)) * 0xBF58476D1CE4E5B9;
  mixed = (mixed ^ (mixed >> 27)) * 0x94D049BB133111EB;
  return mixed ^ (mixed >> 31);
}

}  // namespace

void detail::ThrowOverflow() { throw OverflowError("A number does not fit its type"); }

std::uint16_t ToHalf(float value) {
  const std::uint16_t sign = std::signbit(value) ? HalfSign : 0;
  const float size = std::fabs(value);
  if (std::isnan(value)) return sign | HalfNan;
  // 65520 lies midway between 65504, the largest finite half, and 65536, and this tie goes to
  // infinity.
  if (size >= 65520) return sign | HalfInfinity;
  // Counts in units of the last place, including the leading 1, so that a carry runs into the exponent by itself.
  const int exponent = size < 0x1p-14f ? HalfLowestExponent : std::ilogb(size);
  const int steps = RoundTo<int>(std::ldexp(size, HalfFractionBits - exponent));
  // For 1.5 the exponent is 0 and steps is 1536, so 14 * 1024 + 1536 gives 0x3E00.
  return std::uint16_t(sign | (((exponent - HalfLowestExponent) << HalfFractionBits) + steps));
}

float FromHalf(std::uint16_t half) {
  const int exponent = (half & HalfInfinity) >> HalfFractionBits, fraction = half & 0x3FF;
  float size;
  if (exponent == 31)
    size = fraction ? NAN : INFINITY;
  else if (exponent == 0)
    size = float(fraction) * 0x1p-24f;
  else
    size = std::bit_cast<float>(std::uint32_t(exponent + 127 - 15) << 23 | std::uint32_t(fraction) << 13);
  return half & HalfSign ? -size : size;
}

// The top 53 bits fit a double exactly, so the result can be 0 but stays below 1.
double RandomUnit() { return double(NextRandom() >> 11) * 0x1p-53; }

int RandomBelow(int limit) { return limit > 0 ? int(NextRandom() % std::uint64_t(limit)) : 0; }

}  // namespace runtime
