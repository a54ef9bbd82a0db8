#pragma once

#include <cstdint>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// Variable-length integer of the source packages, one to five bytes long. The first byte holds the sign and six bits,
// each further one seven; the highest remaining bit of a byte tells whether another follows.
struct NativeCompact {
  static constexpr int MostBytes = 5;

  // Reads from the start of `bytes`. Throws DataError with the text `truncated` or, when the fifth byte is too large,
  // `overflowing`.
  static NativeCompact Read(ByteSpan bytes, const char* truncated, const char* overflowing);
  std::int64_t Value() const { return isNegative ? -magnitude : magnitude; }

  bool isNegative = false;
  std::int64_t magnitude = 0;
  int size = 0;  // in bytes
};

}  // namespace orvessa
