/*
 * Holds the fixed table of ability nodes and answers questions about a set of levels by scanning
 * it. A node's position in the table is also its index in Levels. Row and prerequisite checks look
 * at one node, and IsValid combines them with the limits on levels and points.
 */
#include "state/abilities/ability_tree.h"

#include <algorithm>
#include <numeric>

namespace orvessa {
namespace {

// The fields follow AbilityNode: {31058, 3, 1, 3, 1, 10, 31055, 2} is a node of up to 3 levels in
// tree 1, row 3, column 1, which needs 10 points above it and node 31055 at level 2. Moving an
// entry changes what each index in Levels means.
constexpr AbilityNode AllNodes[] = {
    {31051, 3, 1, 1, 1, 0},
    {31052, 3, 1, 1, 2, 0},
    {31424, 2, 1, 1, 4, 0},
    {31055, 2, 1, 2, 1, 5},
    {31054, 3, 1, 2, 2, 5},
    {31057, 2, 1, 2, 3, 5},
    {31056, 3, 1, 2, 4, 5},
    {31058, 3, 1, 3, 1, 10, 31055, 2},
    {31063, 2, 1, 3, 2, 10},
    {31060, 3, 1, 3, 3, 10, 31057, 2},
    {31061, 1, 1, 3, 4, 10},
    {31062, 4, 1, 4, 1, 15},
    {31059, 2, 1, 4, 2, 15},
    {31064, 4, 1, 4, 3, 15},
    {31065, 3, 1, 4, 4, 15},
    {31066, 3, 1, 5, 1, 20},
    {31067, 4, 1, 5, 2, 20},
    {31068, 3, 1, 5, 3, 20},
    {31069, 3, 1, 5, 4, 20},
    {31070, 3, 1, 6, 2, 25},
    {31071, 3, 2, 1, 1, 0},
    {31072, 3, 2, 1, 2, 0},
    {31073, 3, 2, 1, 3, 0},
    {31425, 2, 2, 1, 4, 0},
    {31075, 1, 2, 2, 1, 5},
    {31074, 4, 2, 2, 3, 5},
    {31076, 3, 2, 2, 4, 5},
    {31078, 3, 2, 3, 1, 10},
    {31079, 3, 2, 3, 2, 10},
    {31084, 3, 2, 3, 3, 10},
    {31085, 3, 2, 3, 4, 10},
    {31083, 3, 2, 4, 1, 15},
    {31081, 2, 2, 4, 2, 15},
    {31080, 3, 2, 4, 3, 15},
    {31082, 3, 2, 4, 4, 15},
    {31087, 4, 2, 5, 1, 20},
    {31086, 4, 2, 5, 2, 20},
    {31088, 3, 2, 5, 3, 20},
    {31089, 3, 2, 5, 4, 20},
    {31090, 3, 2, 6, 2, 25},
    {31091, 2, 3, 1, 1, 0},
    {31092, 3, 3, 1, 2, 0},
    {31093, 2, 3, 1, 3, 0},
    {31094, 3, 3, 1, 4, 0},
    {31095, 1, 3, 2, 1, 0},
    {31098, 4, 3, 2, 2, 0},
    {31099, 2, 3, 2, 3, 0},
    {31103, 3, 3, 2, 4, 0},
    {31096, 1, 3, 3, 1, 5, 31095, 1},
    {31101, 2, 3, 3, 2, 5},
    {31102, 2, 3, 3, 3, 5},
    {31118, 1, 3, 4, 1, 5, 31096, 1},
    {31104, 2, 3, 4, 2, 5},
    {31105, 1, 3, 4, 3, 5},
    {31097, 1, 3, 5, 1, 10, 31118, 1},
    {31109, 2, 3, 5, 2, 10},
    {31106, 1, 3, 5, 3, 10, 31105, 1},
    {31110, 2, 3, 5, 4, 10},
    {31111, 3, 3, 6, 2, 15},
    {31112, 3, 3, 6, 3, 15},
};
// The array takes its size from the entries, so this catches a row added or lost without a
// matching change of Count.
static_assert(std::size(AllNodes) == AbilityTree::Count);

template <class Matches>
int Find(Matches matches) {
  const auto found = std::ranges::find_if(AllNodes, matches);
  return found == std::end(AllNodes) ? -1 : int(found - AllNodes);
}

}  // namespace

std::span<const AbilityNode> AbilityTree::Nodes() { return AllNodes; }

int AbilityTree::IndexOf(std::int32_t skillId) {
  return Find([skillId](const AbilityNode& node) { return node.id == skillId; });
}

// At(1, 6, 1) gives -1, because the only node in that row is in column 2.
int AbilityTree::At(int tree, int row, int column) {
  return Find([=](const AbilityNode& node) { return node.tree == tree && node.row == row && node.column == column; });
}

std::int64_t AbilityTree::Sum(const Levels& levels) {
  // The 64-bit start value makes the whole addition run in 64 bits.
  return std::accumulate(levels.begin(), levels.end(), std::int64_t(0));
}

std::int64_t AbilityTree::PointsAbove(const Levels& levels, int tree, int row) {
  std::int64_t points = 0;
  for (int i = 0; i < Count; ++i) {
    // The row itself doesn't count. TreePoints passes Rows + 1, which is 7, to take in all six
    // rows.
    if (AllNodes[i].tree == tree && AllNodes[i].row < row) points += levels[i];
  }
  return points;
}

// The index must be a valid one, so a -1 from IndexOf has to be caught earlier. Levels 3 and 2 in
// row 1 of tree 1 make 5 points and open its row 2.
bool AbilityTree::RowOpen(const Levels& levels, int index) {
  const AbilityNode& node = AllNodes[index];
  return PointsAbove(levels, node.tree, node.row) >= node.pointsRequired;
}

bool AbilityTree::PrerequisiteMet(const Levels& levels, int index) {
  const AbilityNode& node = AllNodes[index];
  if (node.prerequisiteId < 1) return true;
  const int needed = IndexOf(node.prerequisiteId);
  // A prerequisite that isn't in the table keeps the node locked.
  return needed >= 0 && levels[needed] >= node.prerequisiteLevel;
}

// Judges the final levels, not the order in which they were bought. A point counts toward the rows
// below it only, so nodes in the same row can't open each other.
bool AbilityTree::IsValid(const Levels& levels, std::int64_t totalPoints) {
  if (totalPoints < Sum(levels)) return false;
  for (int i = 0; i < Count; ++i) {
    // A negative level fails here even if it made the sum above fit. Unlocking matters only for
    // nodes with points in them.
    if (levels[i] < 0 || levels[i] > AllNodes[i].maxLevel || (levels[i] > 0 && !Unlocked(levels, i))) return false;
  }
  return true;
}

}  // namespace orvessa
