#include "runtime/base64.h"

#include <algorithm>
#include <array>

#include "runtime/errors.h"

namespace runtime {

namespace {

constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr int bitsPerLetter = 6;
constexpr unsigned letterMask = 0x3f;
constexpr Byte noLetter = 0xff;

constexpr std::array<Byte, 256> letterValues = [] {
  std::array<Byte, 256> values;
  values.fill(noLetter);
  for (std::size_t i = 0; i < alphabet.size(); ++i) values[alphabet[i]] = static_cast<Byte>(i);
  return values;
}();

[[noreturn]] void Refuse() { throw FormatError("The text is not canonical Base64"); }

}  // namespace

std::string ToBase64(ByteSpan bytes) {
  const std::size_t length = (bytes.size() + 2) / 3 * 4;
  std::string text;
  text.reserve(length);
  unsigned bits = 0;
  int count = 0;
  for (const Byte byte : bytes) {
    bits = bits << 8 | byte;
    for (count += 8; count >= bitsPerLetter;) text += alphabet[bits >> (count -= bitsPerLetter) & letterMask];
  }
  if (count > 0) text += alphabet[bits << (bitsPerLetter - count) & letterMask];
  text.resize(length, '=');
  return text;
}

Bytes FromBase64(std::string_view text) {
  if (text.size() % 4 != 0) Refuse();
  text.remove_suffix(text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0);
  Bytes bytes;
  bytes.reserve(text.size() * 3 / 4);
  unsigned bits = 0;
  int count = 0;
  for (const char letter : text) {
    const Byte value = letterValues[static_cast<Byte>(letter)];
    if (value == noLetter) Refuse();
    bits = bits << bitsPerLetter | value;
    count += bitsPerLetter;
    if (count >= 8) bytes.push_back(static_cast<Byte>(bits >> (count -= 8)));
  }
  if ((bits & ((1u << count) - 1)) != 0) Refuse();
  return bytes;
}

}  // namespace runtime
