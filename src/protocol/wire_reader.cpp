#include "protocol/wire_reader.h"

#include "runtime/errors.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

std::string DecodeUnits(ByteSpan bytes) {
  if (bytes.empty()) return {};
  std::u16string units(bytes.size() / 2, u'\0');
  std::memcpy(units.data(), bytes.data(), bytes.size());
  return FromUtf16(units);
}

}  // namespace

Bytes WireReader::B(int count) {
  ByteSpan bytes = View(count);
  return Bytes(bytes.begin(), bytes.end());
}

std::string WireReader::S(int max) {
  const int start = position;
  for (std::int64_t length = 0; length <= max; ++length) {
    if (H() == 0) return DecodeUnits(data.subspan(start, length * 2));
  }
  throw DataError("Wire string exceeds limit");
}

std::string WireReader::SS(int max) {
  const int length = H();
  if (length > max) throw DataError("Sized string exceeds limit");
  return DecodeUnits(View(length * 2));
}

int WireReader::Count(int max) {
  const int count = D();
  if (count < 0 || count > max) throw DataError("Wire count exceeds limit");
  return count;
}

void WireReader::End() const {
  if (Remaining() != 0) throw DataError("Unexpected trailing bytes");
}

void WireReader::ThrowTruncated() { throw DataError("Truncated packet"); }

}  // namespace orvessa
