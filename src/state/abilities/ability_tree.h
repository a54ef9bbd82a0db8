#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace orvessa {

struct AbilityNode {
  std::int32_t id, maxLevel;
  std::int32_t tree, row, column;  // from 1
  std::int32_t pointsRequired;     // spent above its row, in the same tree
  std::int32_t prerequisiteId = 0, prerequisiteLevel = 0;
};

// The three trees in which a character spends ability points. They are fixed, and the server's are the same.
struct AbilityTree {
  static constexpr int TreeCount = 3, Rows = 6, Columns = 4, MaximumSkillsPerTree = Rows * Columns, Count = 60;

  // One level for each node, in the order of Nodes().
  using Levels = std::array<std::int32_t, Count>;

  // Sorted by tree, row and column.
  static std::span<const AbilityNode> Nodes();
  // Both return -1 when there is no such node: for a skill that is no ability, and for an empty cell.
  static int IndexOf(std::int32_t skillId);
  static int At(int tree, int row, int column);

  static std::int64_t Sum(const Levels& levels);
  static std::int64_t TreePoints(const Levels& levels, int tree) { return PointsAbove(levels, tree, Rows + 1); }
  static std::int64_t PointsAbove(const Levels& levels, int tree, int row);
  static bool RowOpen(const Levels& levels, int index);
  static bool PrerequisiteMet(const Levels& levels, int index);
  static bool Unlocked(const Levels& levels, int index) {
    return RowOpen(levels, index) && PrerequisiteMet(levels, index);
  }
  // True when the levels obey all rules of the trees and cost at most `totalPoints`.
  static bool IsValid(const Levels& levels, std::int64_t totalPoints);
};

}  // namespace orvessa
