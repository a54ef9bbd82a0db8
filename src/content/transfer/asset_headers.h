#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The few pieces of HTTP that a resumed download stands on.
namespace orvessa {

inline constexpr int HttpOk = 200, HttpPartial = 206, HttpNotFound = 404, HttpGone = 410;
inline constexpr std::size_t MaxHeaderLength = 512;

// A text in quotes, perhaps with "W/" before it; or "*".
bool IsEntityTag(std::string_view text);
// Only such a tag promises that two answers are pieces of the same bytes.
bool IsStrongEntityTag(std::string_view text);

// "bytes 100-199/200". A star may stand for the range or for the length.
struct ContentRange {
  std::string unit;
  std::optional<std::int64_t> first, last, length;

  static std::optional<ContentRange> Parse(std::string_view text);
  // Whether it is all that follows `offset` in a file of `size` bytes.
  bool IsRestOf(std::int64_t offset, std::int64_t size) const {
    return unit == "bytes" && first == offset && last == size - 1 && length == size;
  }
};

}  // namespace orvessa
