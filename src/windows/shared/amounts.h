#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "measure/base.h"

namespace orvessa {

class InventorySkillsStore;

inline constexpr std::int32_t OstraItemId = 57;

struct AmountRange {
  std::int64_t low = 1, high = 1;

  // Returns nullopt unless the text consists of digits and the number is within the range.
  std::optional<std::int64_t> Parse(std::string_view typed) const;
};

// Formats a number like "1 234 567".
std::string ServiceAmount(std::int64_t value);
// Shortens numbers from `from` on, with at most one decimal and the suffix for the power of a thousand. Suffixes are
// source texts.
std::string ShortAmount(std::int64_t value, std::int64_t from, std::span<const char* const> suffixes);
// Formats a number like "1.5k".
std::string CompactAmount(std::int64_t value);
// Counts the items in all stacks.
std::int64_t ServiceItemCount(const InventorySkillsStore& bag, std::int32_t itemId);

}  // namespace orvessa
