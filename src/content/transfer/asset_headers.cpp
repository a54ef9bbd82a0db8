/*
 * Recognises the entity tags and parses the ranges that resumed downloads depend on; text that
 * does not have the expected form gives false or an empty result, not an exception.
 */
#include "content/transfer/asset_headers.h"

#include <algorithm>

#include "content/split.h"
#include "measure/base.h"
#include "runtime/text_numbers.h"

namespace orvessa {

bool IsEntityTag(std::string_view text) {
  return text == "*" || IsStrongEntityTag(text.starts_with("W/") ? text.substr(2) : text);
}

bool IsStrongEntityTag(std::string_view text) {
  constexpr unsigned char Delete = 0x7F;
  // The second quote has to be the last character, so a tag contains no quote of its own.
  return text.size() >= 2 && text.size() <= MaxHeaderLength && text.front() == '"' &&
         text.find('"', 1) == text.size() - 1 &&
         std::ranges::none_of(text, [](unsigned char c) { return c < ' ' || c == Delete; });
}

std::optional<ContentRange> ContentRange::Parse(std::string_view text) {
  const auto words = SplitExactly<2>(text, ' ');
  const auto halves = words ? SplitExactly<2>((*words)[1], '/') : std::nullopt;
  if (!halves || (*words)[0].empty()) return std::nullopt;
  const auto [positions, length] = *halves;
  ContentRange range{.unit = std::string((*words)[0]), .length = ParseDigits<std::int64_t>(length)};
  if (!range.length && length != "*") return std::nullopt;
  if (positions == "*") return range;

  const auto ends = SplitExactly<2>(positions, '-');
  if (!ends) return std::nullopt;
  range.first = ParseDigits<std::int64_t>((*ends)[0]);
  range.last = ParseDigits<std::int64_t>((*ends)[1]);
  // Positions are inclusive: 100-199 and 5-5 pass, 199-100 does not. Emptiness is tested
  // separately because an empty optional compares less than any value.
  if (!range.first || !range.last || range.first > range.last) return std::nullopt;
  return range;
}

}  // namespace orvessa
