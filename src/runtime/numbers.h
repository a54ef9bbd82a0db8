#pragma once

#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>

#include "runtime/errors.h"

// Replacements for plain casts and for arithmetic that could overflow, for numbers that may not fit.
namespace runtime {

namespace detail {
[[noreturn]] void ThrowOverflow();

// The first whole number above I. Unlike the largest one of I, a double holds it exactly.
template <std::integral I>
constexpr double Beyond = 2.0 * double(std::numeric_limits<I>::max() / 2 + 1);
}  // namespace detail

// Halves go to the even neighbour.
inline double RoundEven(double value) { return std::nearbyint(value); }
inline float RoundEven(float value) { return std::nearbyint(value); }

// Half to even. OverflowError when it does not fit or is NaN.
template <std::integral I>
I RoundTo(double value) {
  const double whole = RoundEven(value);
  if (!(whole >= double(std::numeric_limits<I>::min()) && whole < detail::Beyond<I>)) detail::ThrowOverflow();
  return I(whole);
}

// Towards zero; the nearest limit when it does not fit; 0 for NaN.
template <std::integral I>
constexpr I TruncateTo(double value) {
  if (value != value) return 0;
  if (value <= double(std::numeric_limits<I>::min())) return std::numeric_limits<I>::min();
  if (value >= detail::Beyond<I>) return std::numeric_limits<I>::max();
  return I(value);
}

template <std::integral I>
constexpr I AddChecked(I a, I b) {
  I sum;
  if (__builtin_add_overflow(a, b, &sum)) detail::ThrowOverflow();
  return sum;
}

template <std::integral I>
constexpr I MultiplyChecked(I a, I b) {
  I product;
  if (__builtin_mul_overflow(a, b, &product)) detail::ThrowOverflow();
  return product;
}

template <std::integral I>
constexpr I AddSaturating(I a, I b) {
  I sum;
  if (!__builtin_add_overflow(a, b, &sum)) return sum;
  return b > 0 ? std::numeric_limits<I>::max() : std::numeric_limits<I>::min();
}

template <std::integral I>
constexpr I MultiplySaturating(I a, I b) {
  I product;
  if (!__builtin_mul_overflow(a, b, &product)) return product;
  return (a > 0) == (b > 0) ? std::numeric_limits<I>::max() : std::numeric_limits<I>::min();
}

constexpr bool Between(std::int64_t value, std::int64_t low, std::int64_t high) {
  return value >= low && value <= high;
}

// Below low: low; else above high: high. Unlike for std::clamp, low may exceed high.
template <class T>
constexpr T Clamp(T value, std::type_identity_t<T> low, std::type_identity_t<T> high) {
  return value < low ? low : value > high ? high : value;
}

// A total order, NaN first.
constexpr bool DoubleLess(double a, double b) { return a != a ? b == b : a < b; }

std::uint16_t ToHalf(float value);
float FromHalf(std::uint16_t half);

// Fast, one generator for each thread. Not for secrets.
double RandomUnit();
// 0 when there is nothing to choose from.
int RandomBelow(int limit);

}  // namespace runtime
