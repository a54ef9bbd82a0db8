/*
 * Parses typed amounts, formats numbers for display and counts items in the bag.
 */
#include "windows/shared/amounts.h"

#include "protocol/localization.h"
#include "runtime/culture.h"
#include "runtime/numbers.h"
#include "state/inventory/inventory_skills_store.h"

namespace orvessa {

std::optional<std::int64_t> AmountRange::Parse(std::string_view typed) const {
  const auto amount = ParseDigits<std::int64_t>(typed);
  // An empty optional compares as less than any number, so text that fails to parse also fails the
  // lower bound.
  return amount >= low && amount <= high ? amount : std::nullopt;
}

std::string ServiceAmount(std::int64_t value) { return Replace(Culture::Invariant().Number(value, "N0"), ",", " "); }

std::string ShortAmount(std::int64_t value, std::int64_t from, std::span<const char* const> suffixes) {
  constexpr std::int64_t Thousand = 1000;
  if (value < from || suffixes.empty()) return Concat(value);
  std::int64_t unit = Thousand;
  // Each step moves to the next suffix and stops at the last one. 2500000 passes one step, as 2500
  // is at least 1000, and becomes 2.5 with the second suffix.
  for (; suffixes.size() > 1 && value / unit >= Thousand; unit *= Thousand) suffixes = suffixes.subspan(1);
  return Culture::Invariant().Number(double(value) / double(unit), "0.#") + L::T(suffixes.front());
}

std::string CompactAmount(std::int64_t value) {
  static constexpr const char* Suffixes[] = {L::N("к"), L::N("кк"), L::N("ккк")};
  return ShortAmount(value, 1000, Suffixes);
}

std::int64_t ServiceItemCount(const InventorySkillsStore& bag, std::int32_t itemId) {
  std::int64_t count = 0;
  for (const auto& [objectId, item] : *bag.Items()) {
    // Adding saturates, so huge stacks cannot overflow the sum.
    if (item->itemId == itemId) count = AddSaturating(count, item->count);
  }
  return count;
}

}  // namespace orvessa
