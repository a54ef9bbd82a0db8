/*
 * Builds a coarse grid that tells how much a place is exposed to open water. The boxes are grouped
 * into bodies of water, Fetch turns the area of each body into a weight, and Expose writes that
 * weight into the cells which the box covers. ExposureAt then needs to read a single cell.
 */
#include "world/water/sea_map.h"

#include <algorithm>
#include <numeric>

#include "runtime/numbers.h"
#include "world/engine_position.h"
#include "world/world_tile.h"

namespace orvessa {
namespace {

using Box = WaterZones::Box;

constexpr double MinFetch = 0.6, FullFetch = 4;  // tiles
constexpr double SameSurface = 60;               // server units

bool Joins(const Box& a, const Box& b) {
  return std::abs(double(a.maxZ) - b.maxZ) <= SameSurface && a.minX <= b.maxX && b.minX <= a.maxX && a.minY <= b.maxY &&
         b.minY <= a.maxY;
}

// Returns, for each box, the area in tiles of the body of water that it belongs to.
std::vector<double> BodyAreas(std::span<const Box> boxes) {
  // A union-find forest, because joining is transitive: boxes that touch in a row, with surfaces
  // at 0, 50 and 100, form one body although the first and last differ by more than SameSurface.
  std::vector<std::size_t> parent(boxes.size());
  std::iota(parent.begin(), parent.end(), 0);
  const auto root = [&](std::size_t i) {
    while (parent[i] != i) i = parent[i] = parent[parent[i]];
    return i;
  };
  for (std::size_t a = 0; a < boxes.size(); ++a) {
    for (std::size_t b = a + 1; b < boxes.size(); ++b)
      if (Joins(boxes[a], boxes[b])) parent[root(a)] = root(b);
  }
  std::vector<double> areas(boxes.size());
  for (std::size_t i = 0; const Box& box : boxes)
    areas[root(i++)] +=
        (double(box.maxX) - box.minX) * (double(box.maxY) - box.minY) / WorldTile::Size / WorldTile::Size;
  // Can be done in place, since a root copies its own sum to itself.
  for (std::size_t i = 0; i < boxes.size(); ++i) areas[i] = areas[root(i)];
  return areas;
}

// Rounds down and not towards zero, so a point just left of the grid gets cell -1 and is
// recognised as outside.
int CellOf(double offset) { return TruncateTo<int>(std::floor(offset / SeaMap::CellSize)); }

}  // namespace

// Gives 0 up to 0.6 tiles, 0.5 at 2.3 tiles and 1 from 4 tiles on.
float SeaMap::Fetch(double tiles) { return float(glm::smoothstep(MinFetch, FullFetch, tiles)); }

SeaMap SeaMap::Of(std::span<const Box> boxes) {
  const std::vector<double> areas = BodyAreas(boxes);
  SeaMap map;
  glm::dvec2 low(INFINITY), high(-INFINITY);
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    if (Fetch(areas[i]) <= 0) continue;
    low = glm::min(low, {boxes[i].minX, boxes[i].minY});
    high = glm::max(high, {boxes[i].maxX, boxes[i].maxY});
    if (areas[i] <= map.largestTiles) continue;
    map.largestTiles = areas[i];
    map.seaLevel = float(boxes[i].maxZ) / ServerUnitsInMetre;
  }
  // No box was large enough, so `low` and `high` are still infinite and cannot size a grid.
  if (map.largestTiles == 0) return map;

  // The grid has a border of empty cells.
  map.minX = low.x - CellSize;
  map.minY = low.y - CellSize;
  // A span of 20,000 units needs 3 cells and gets 5; the boxes then begin at cell 1.
  map.width = int(std::ceil((high.x - low.x) / CellSize)) + 2;
  map.height = int(std::ceil((high.y - low.y) / CellSize)) + 2;
  map.cells.assign(std::size_t(map.width) * map.height, {0, map.seaLevel});
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    if (Fetch(areas[i]) > 0) map.Expose(boxes[i], Fetch(areas[i]));
  }
  return map;
}

void SeaMap::Expose(const Box& box, float weight) {
  const auto covered = [](int cell, double from, double to) {
    return float(std::clamp(std::min(to / CellSize, cell + 1.0) - std::max(from / CellSize, double(cell)), 0.0, 1.0));
  };
  for (int y = CellOf(box.minY - minY); y <= CellOf(box.maxY - minY); ++y) {
    for (int x = CellOf(box.minX - minX); x <= CellOf(box.maxX - minX); ++x) {
      const float share = covered(x, box.minX - minX, box.maxX - minX) * covered(y, box.minY - minY, box.maxY - minY);
      // A cell that is half covered gets 0.75 of the weight, and one covered by two thirds or more
      // gets all of it.
      const float exposure = weight * std::min(1.5f * share, 1.0f);
      // The strongest box wins the cell and sets its height too, so overlapping boxes do not add
      // up.
      if (Cell& cell = cells[y * width + x]; exposure > cell.exposure)
        cell = {exposure, float(box.maxZ) / ServerUnitsInMetre};
    }
  }
}

float SeaMap::ExposureAt(Vec3 point) const {
  constexpr float FullUpTo = 2, FadeMetres = 8;
  const glm::dvec2 at = ServerXY(point);
  const int x = CellOf(at.x - minX), y = CellOf(at.y - minY);
  if (x < 0 || y < 0 || x >= width || y >= height) return 0;
  const Cell& cell = cells[y * width + x];
  // Full up to 2 m above the surface and also below it, half at 6 m, nothing from 10 m on.
  return cell.exposure * std::clamp(1 - (point.y - cell.height - FullUpTo) / FadeMetres, 0.0f, 1.0f);
}

}  // namespace orvessa
