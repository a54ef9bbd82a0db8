/*
 * Decodes one integer from the front of a byte span, lowest bits first, and reports its length so
 * that the caller can move on.
 */
#include "models/material_graphs/native_compact.h"

#include "runtime/demand.h"

namespace orvessa {

NativeCompact NativeCompact::Read(ByteSpan bytes, const char* truncated, const char* overflowing) {
  constexpr Byte Sign = 0x80, FirstMore = 0x40, More = 0x80, LargestFifth = 16;
  Demand(!bytes.empty(), truncated);
  NativeCompact number{(bytes[0] & Sign) != 0, bytes[0] & (FirstMore - 1), 1};
  for (bool more = bytes[0] & FirstMore; more; ++number.size) {
    Demand(number.size < std::ssize(bytes), truncated);
    const Byte next = bytes[number.size];
    // 16 shifted by 27 is 2 to the power 31. The bound also rules out a continuation bit, so a
    // fifth byte ends the loop.
    Demand(number.size < MostBytes - 1 || next <= LargestFifth, overflowing);
    // The shifts are 6, 13, 20 and 27; bytes 0x41 0x01 give 1 + 64 = 65.
    number.magnitude |= std::int64_t{next & (More - 1)} << (7 * number.size - 1);
    more = next & More;
  }
  return number;
}

}  // namespace orvessa
