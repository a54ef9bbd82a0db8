#pragma once

#include <array>
#include <string_view>

namespace orvessa {

// By the index with which the tables of items name a grade.
inline constexpr std::array<std::string_view, 12> ItemGradeNames{"NG",  "D",   "C", "B",   "A",   "S",
                                                                 "S80", "S84", "R", "R95", "R99", "R110"};

constexpr std::string_view ItemGradeName(int index, std::string_view otherwise) {
  return index >= 0 && index < static_cast<int>(ItemGradeNames.size()) ? ItemGradeNames[index] : otherwise;
}

}  // namespace orvessa
