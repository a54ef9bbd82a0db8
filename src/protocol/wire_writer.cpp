#include "protocol/wire_writer.h"

#include <bit>
#include <string>

#include "runtime/errors.h"
#include "runtime/text.h"

namespace orvessa {

static_assert(std::endian::native == std::endian::little, "fields are appended as they lie in memory");

WireWriter& WireWriter::Zeros(int count) {
  stream.resize(stream.size() + count);
  return *this;
}

WireWriter& WireWriter::S(std::string_view text, int max) {
  const std::u16string units = ToUtf16(text);
  if (std::ssize(units) > max || units.find(u'\0') != std::u16string::npos) throw ArgumentError("Invalid wire string");
  return Append(units.data(), units.size() * 2).H(0);
}

WireWriter& WireWriter::SS(std::string_view text) {
  const std::u16string units = ToUtf16(text);
  return H(static_cast<std::int32_t>(units.size())).Append(units.data(), units.size() * 2);
}

WireWriter& WireWriter::Append(const void* bytes, std::size_t count) {
  constexpr std::size_t UsualRequestSize = 64;
  if (stream.empty()) stream.reserve(UsualRequestSize);
  const auto* first = static_cast<const Byte*>(bytes);
  stream.insert(stream.end(), first, first + count);
  return *this;
}

}  // namespace orvessa
