/*
 * Works out floors, obstacles and walks from the terrain, the structures and the things that stand
 * on the land. WalkTowards() drives the rest: at each stride it asks FloorZ() for the floor, turns
 * that into the height of the feet, which differs in deep water, and then tests for obstacles. The
 * index of things by cell is built once, on the first query, and is only read afterwards, so
 * threads can share it.
 */
#include "sample_game/footing.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "sample_game/scenery.h"
#include "sample_game/terrain.h"

namespace orvessa::sample {
namespace {

constexpr int CellSize = 512;
constexpr double Stride = 8;
constexpr double SteepestRise = 1.3;  // for each unit of the way: the ridges around the land are steeper
constexpr double SwimDepth = 27;

using Cell = std::pair<int, int>;
// Rounds down, not towards zero: -1 belongs to cell -1, while a plain cast would put it into cell
// 0.
int CellOf(double units) { return int(std::floor(units / CellSize)); }

// Puts each thing into all the cells where a body could touch it, so that IsBlocked() has to look
// at one cell only. The pointers are kept, so the rows behind Things() must stay in place.
const std::map<Cell, std::vector<const Thing*>>& ThingsByCell() {
  static const auto cells = [] {
    std::map<Cell, std::vector<const Thing*>> found;
    for (const Thing& thing : Things()) {
      const Footprint print = FootprintOf(thing);
      // Half the width plus half the depth is never less than half the diagonal, so this covers
      // the footprint at any angle.
      const double reach = print.halfWidth + print.halfDepth + 2 * BodyRadius;
      for (int i = CellOf(thing.x - reach); i <= CellOf(thing.x + reach); ++i) {
        for (int j = CellOf(thing.y - reach); j <= CellOf(thing.y + reach); ++j) found[{i, j}].push_back(&thing);
      }
    }
    return found;
  }();
  return cells;
}

/// A swimmer's feet are just below the surface, however deep it is.
double FeetZ(double x, double y, double floor) {
  return floor < WaterLevel - SwimDepth && WaterZ(x, y) ? WaterLevel - SwimDepth : floor;
}

/// True where a client would place a swimmer on the steps, though they are too high there to climb.
bool IsBesideSteps(double x, double y, double feet) {
  constexpr double Aside = 25;
  return std::ranges::any_of(Floors(), [&](const Floor& floor) {
    return floor.kind == FloorKind::Steps && !floor.Covers(x, y) && x > floor.minX - Aside && x < floor.maxX + Aside &&
           y > floor.minY && y < floor.maxY && floor.ZAt(y) > feet + HighestStep;
  });
}

}  // namespace

double FloorZ(double x, double y, double z) {
  double found = GroundZ(x, y);
  for (const Floor& floor : Floors()) {
    // A solid floor counts at any height, another one only if it is at most HighestStep above `z`.
    // With z = 100, a floor at 140 counts and one at 141 does not.
    if (floor.Covers(x, y) && (floor.solid || floor.ZAt(y) <= z + HighestStep)) found = std::max(found, floor.ZAt(y));
  }
  return found;
}

bool IsBlocked(double x, double y, double z) {
  if (!TileAt(x, y)) return true;
  const auto cell = ThingsByCell().find({CellOf(x), CellOf(y)});
  if (cell == ThingsByCell().end()) return false;
  // Things on a slope extend below their foot.
  constexpr double Foundation = 60;
  return std::ranges::any_of(cell->second, [&](const Thing* thing) {
    return z < thing->z + thing->height && z + BodyHeight > thing->z - Foundation &&
           FootprintOf(*thing).Covers(x, y, BodyRadius);
  });
}

Point WalkTowards(Point from, Point goal) {
  if (!TileAt(from.x, from.y)) return from;
  const double dx = double(goal.x) - from.x, dy = double(goal.y) - from.y,
               strides = std::ceil(std::hypot(dx, dy) / Stride);
  Point reached{from.x, from.y, int(std::lround(FloorZ(from.x, from.y, from.z)))};
  double feet = FeetZ(from.x, from.y, reached.z);
  const auto isBlocked = [](int atX, int atY, double floor, double atFeet) {
    // FeetZ() returns the floor itself unless the character swims, so a floor below the feet means
    // swimming.
    const bool swims = floor < atFeet;
    return IsBlocked(atX, atY, atFeet) || (swims && IsBesideSteps(atX, atY, atFeet));
  };
  bool inside = isBlocked(from.x, from.y, reached.z, feet);
  for (int stride = 1; stride <= strides; ++stride) {
    // Each point is computed from the start, so rounding errors do not add up and the last stride
    // ends exactly at the goal. If the start is the goal, there are no strides and nothing is
    // divided by zero.
    const int nextX = from.x + int(std::lround(dx * stride / strides)),
              nextY = from.y + int(std::lround(dy * stride / strides));
    if (!TileAt(nextX, nextY)) break;
    const double floor = FloorZ(nextX, nextY, feet), nextFeet = FeetZ(nextX, nextY, floor);
    const bool blocked = isBlocked(nextX, nextY, floor, nextFeet), onGround = floor == GroundZ(nextX, nextY);
    // On bare ground a stride may rise by 1.3 * 8 = 10.4, on a structure by a step of 40. An
    // obstacle stops only a character who was outside one before this stride.
    if ((blocked && !inside) || nextFeet - feet > (onGround ? SteepestRise * Stride : HighestStep)) break;
    // Feet that go from 200 to 150 drop by more than a step: with the goal at 200 the walk ends at
    // the edge, with the goal at 100 it goes on.
    if (nextFeet < feet - HighestStep && nextFeet < goal.z - HighestStep) break;
    inside = blocked;
    feet = nextFeet;
    // The height kept here is that of the floor, even for a swimmer, whose feet are higher.
    reached = {nextX, nextY, int(std::lround(floor))};
  }
  return reached;
}

}  // namespace orvessa::sample
