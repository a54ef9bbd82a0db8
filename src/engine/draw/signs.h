#pragma once

#include <cstddef>
#include <string_view>

namespace engine {

inline constexpr char32_t EllipsisSign = U'…';

struct Sign {
  char32_t code;
  std::size_t length;  // in bytes
};

// The sign that begins at this byte. What is not UTF-8, or is half a surrogate pair, gives U+FFFD.
Sign SignAt(std::string_view text, std::size_t at);
// The start of the sign to which this byte belongs; the end of the text for anything beyond it.
std::size_t StartOfSign(std::string_view text, std::size_t at);

}  // namespace engine
