#pragma once

#include <cstdint>
#include <string_view>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// Builds one packet of little-endian fields: WireWriter().C(0x1F).D(objectId).Bytes().
class WireWriter {
 public:
  static constexpr int MaxStringLength = 1024;

  WireWriter& C(std::int32_t n) { return Append(&n, 1); }  // the low 8 bits
  WireWriter& H(std::int32_t n) { return Append(&n, 2); }  // the low 16 bits
  WireWriter& D(std::int32_t n) { return Append(&n, sizeof n); }
  WireWriter& Q(std::int64_t n) { return Append(&n, sizeof n); }
  WireWriter& F(double n) { return Append(&n, sizeof n); }
  WireWriter& F32(float n) { return Append(&n, sizeof n); }
  WireWriter& B(ByteSpan bytes) { return Append(bytes.data(), bytes.size()); }
  WireWriter& Zeros(int count);

  // 16-bit units and a zero unit. ArgumentError for more than `max` units or a U+0000. Requests keep to the default;
  // a server's pages are longer.
  WireWriter& S(std::string_view text, int max = MaxStringLength);
  // The number of 16-bit units, then the units.
  WireWriter& SS(std::string_view text);

  // A copy of what was written so far.
  runtime::Bytes Bytes() const { return stream; }
  int Length() const { return static_cast<int>(stream.size()); }

 private:
  WireWriter& Append(const void* bytes, std::size_t count);

  runtime::Bytes stream;
};

}  // namespace orvessa
