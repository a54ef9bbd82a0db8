#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "measure/base.h"

namespace orvessa {

class InventorySkillsState;

inline constexpr std::int32_t OstraItemId = 57;

struct AmountRange {
  std::int64_t low = 1, high = 1;

  // None for anything but digits that name a number of the range.
  std::optional<std::int64_t> Parse(std::string_view typed) const;
};

// "1 234 567", or as the language has it
std::string ServiceAmount(std::int64_t value);
// From `from` on with one decimal at most, and the suffix of its power of a thousand. Suffixes are source texts.
std::string ShortAmount(std::int64_t value, std::int64_t from, std::span<const char* const> suffixes);
// "1.5k"
std::string CompactAmount(std::int64_t value);
// Over all stacks.
std::int64_t ServiceItemCount(const InventorySkillsState& bag, std::int32_t itemId);

}  // namespace orvessa
