/*
 * Splits text without keeping empty parts, and tests characters for ASCII.
 */
#pragma once

#include <string_view>
#include <vector>

#include "measure/base.h"
#include "runtime/text.h"

namespace orvessa {

inline std::vector<std::string_view> NonEmptyParts(std::string_view text, char separator) {
  auto parts = Split(text, separator);
  // With a comma, ",a,,b" leaves "a" and "b"; text without content leaves no parts.
  std::erase(parts, std::string_view());
  return parts;
}

constexpr bool IsAsciiDigit(char c) { return c >= '0' && c <= '9'; }
constexpr bool IsAsciiLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

}  // namespace orvessa
