#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// HTTP definitions for resumed downloads.
namespace orvessa {

inline constexpr int HttpOk = 200, HttpPartial = 206, HttpNotFound = 404, HttpGone = 410;
inline constexpr std::size_t MaxHeaderLength = 512;

// True for a text in quotes, optionally preceded by "W/", and for "*".
bool IsEntityTag(std::string_view text);
// True for a strong tag. Only that guarantees that two responses are parts of the same bytes.
bool IsStrongEntityTag(std::string_view text);

// Value of a header such as "bytes 100-199/200". Either the range or the length may be a star.
struct ContentRange {
  std::string unit;
  std::optional<std::int64_t> first, last, length;

  static std::optional<ContentRange> Parse(std::string_view text);
  // True when it covers everything after `offset` in a file of `size` bytes.
  bool IsRestOf(std::int64_t offset, std::int64_t size) const {
    return unit == "bytes" && first == offset && last == size - 1 && length == size;
  }
};

}  // namespace orvessa
