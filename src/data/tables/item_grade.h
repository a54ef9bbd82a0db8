#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>

namespace orvessa {

// Names by the index that the item tables use for a grade.
inline constexpr std::array<std::string_view, 12> ItemGradeNames{"NG",  "D",   "C", "B",   "A",   "S",
                                                                 "S80", "S84", "R", "R95", "R99", "R110"};

constexpr std::string_view ItemGradeName(int index, std::string_view otherwise) {
  return index >= 0 && index < static_cast<int>(ItemGradeNames.size()) ? ItemGradeNames[index] : otherwise;
}

// Returns how many times an enchanted item gets its bonus: once for each level up to +3, then twice for an attack and
// three times for a defence.
constexpr std::int64_t EnchantSteps(std::int64_t enchant, bool attack) {
  constexpr std::int64_t SafeLevel = 3;
  return std::clamp<std::int64_t>(enchant, 0, SafeLevel) +
         (std::max(enchant, SafeLevel) - SafeLevel) * (attack ? 2 : 3);
}

}  // namespace orvessa
