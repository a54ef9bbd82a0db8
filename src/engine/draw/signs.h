#pragma once

#include <cstddef>
#include <string_view>

namespace engine {

inline constexpr char32_t EllipsisSign = U'…';

struct Sign {
  char32_t code;
  std::size_t length;  // in bytes
};

Sign RareSignAt(std::string_view text, std::size_t at);

// The sign that begins at this byte. What is not UTF-8, or is half a surrogate pair, gives U+FFFD.
inline Sign SignAt(std::string_view text, std::size_t at) {
  // Fast path for characters of one or two bytes, such as Latin and Cyrillic: measuring text spends its time here.
  const char32_t lead = static_cast<unsigned char>(text[at]);
  if (lead < 0x80) return {lead, 1};
  const char32_t next = at + 1 < text.size() ? static_cast<unsigned char>(text[at + 1]) : 0;
  if (lead >= 0xC2 && lead < 0xE0 && (next & 0xC0) == 0x80) return {(lead & 0x1F) << 6 | (next & 0x3F), 2};
  return RareSignAt(text, at);
}
// The start of the sign to which this byte belongs; the end of the text for anything beyond it.
std::size_t StartOfSign(std::string_view text, std::size_t at);

}  // namespace engine
