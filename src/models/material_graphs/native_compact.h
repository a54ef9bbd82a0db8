#pragma once

#include <cstdint>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// A number as the source's packages store it, in one to five bytes. The first has the sign and six bits, each further
// one seven; the highest bit of a byte that is left says whether another follows.
struct NativeCompact {
  static constexpr int MostBytes = 5;

  // From the start of `bytes`. DataErrors with these words when it is cut, and when its fifth byte is too large.
  static NativeCompact Read(ByteSpan bytes, const char* truncated, const char* overflowing);
  std::int64_t Value() const { return isNegative ? -magnitude : magnitude; }

  bool isNegative = false;
  std::int64_t magnitude = 0;
  int size = 0;  // in bytes
};

}  // namespace orvessa
