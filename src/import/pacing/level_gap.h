#pragma once

namespace orvessa {

// Factor by which the height difference to another storey counts as farther.
inline constexpr double LevelGapWeight = 4;

// Returns how many metres a range of heights lies outside the storey of a viewer at height `y`.
constexpr double LevelGap(double minY, double maxY, double y) {
  constexpr double LevelBelow = 3, LevelAbove = 10;
  if (maxY < y - LevelBelow) return y - LevelBelow - maxY;
  return minY > y + LevelAbove ? minY - (y + LevelAbove) : 0;
}

}  // namespace orvessa
