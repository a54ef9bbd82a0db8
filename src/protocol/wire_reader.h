#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// Reads the little-endian fields of one packet. Every read checks its bounds and throws a DataError.
// The reader only looks at the packet: the bytes must outlive it.
class WireReader {
 public:
  explicit WireReader(ByteSpan bytes = {}) : data(bytes) {}
  explicit WireReader(Bytes&&) = delete;

  WireReader& Reset(ByteSpan bytes) {
    data = bytes;
    position = 0;
    return *this;
  }
  WireReader& Reset(Bytes&&) = delete;

  int C() { return Read<std::uint8_t>(); }   // 0 to 255
  int H() { return Read<std::uint16_t>(); }  // 0 to 65535
  std::int32_t D() { return Read<std::int32_t>(); }
  std::int64_t Q() { return Read<std::int64_t>(); }
  double F() { return Read<double>(); }
  float F32() { return Read<float>(); }

  Bytes B(int count);
  // The next bytes without a copy.
  ByteSpan View(int count) {
    if (count < 0 || count > Remaining()) ThrowTruncated();
    position += count;
    return data.subspan(position - count, count);
  }
  void Skip(int count) { View(count); }

  // Texts travel as 16-bit units, and `max` counts those.
  std::string S(int max);   // ends with a zero unit
  std::string SS(int max);  // begins with its length

  // Reads a number of elements, from 0 to max. Use this for every number that determines an allocation.
  int Count(int max);
  // Refuses a packet that is longer than its layout.
  void End() const;

  int Remaining() const { return static_cast<int>(data.size()) - position; }
  int Position() const { return position; }

 private:
  static_assert(std::endian::native == std::endian::little);

  template <class N>
  N Read() {
    N value;
    std::memcpy(&value, View(sizeof value).data(), sizeof value);
    return value;
  }
  [[noreturn]] static void ThrowTruncated();

  ByteSpan data;
  int position = 0;
};

}  // namespace orvessa
