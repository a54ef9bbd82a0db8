#pragma once

#include <string_view>

namespace modelling {

/// Three paths on a grid of 24, with y growing downwards. M moves, L draws, Q and C curve;
/// "A x y radius from to" goes on with an arc in degrees, and "O x y radius" is a circle of its own.
struct Sign {
  std::string_view name;
  std::string_view filled;    // an outline within another is a hole
  std::string_view line{};    // 2 wide, with round ends
  std::string_view carved{};  // a finer line, which is taken away
};

/// Throws for a name that no sign has.
const Sign& SignNamed(std::string_view name);

}  // namespace modelling
