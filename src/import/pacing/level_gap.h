#pragma once

namespace orvessa {

// Another storey counts as so many times farther than it is.
inline constexpr double LevelGapWeight = 4;

// By how many metres a range of heights misses the storey of a viewer at height `y`.
constexpr double LevelGap(double minY, double maxY, double y) {
  constexpr double LevelBelow = 3, LevelAbove = 10;
  if (maxY < y - LevelBelow) return y - LevelBelow - maxY;
  return minY > y + LevelAbove ? minY - (y + LevelAbove) : 0;
}

}  // namespace orvessa
