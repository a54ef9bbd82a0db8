/*
 * Checks a parsed collision index, so that later code can use its optional lists and cross
 * references without tests. Validate goes from the limits of the index to the cells, then the
 * fragments, then the links between the two, because each step relies on the ones before. The
 * first violation throws.
 */
#include "diagnostics/inspection/collision_streaming.h"

#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "content/delivery/content_delivery_index.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Data = CollisionStreamingData;
using CellsByID = std::unordered_map<std::string_view, const CollisionStreamingCell*>;

constexpr double LargestCell = 4096;

// The keys of `known` are views of the ids in the index, which must therefore stay unchanged while
// the map is used.
void ValidateCell(const CollisionStreamingCell& cell, CellsByID& known) {
  // The order matters: the list is tested for presence before its size is read, and the id is
  // added last.
  Demand(!cell.id.empty() && cell.environmentFragments && cell.environmentFragments->size() <= Data::MostEntries &&
             cell.sourceActors.size() <= Data::MostEntries && known.emplace(cell.id, &cell).second,
         "Invalid/duplicate collision cell");
  Data::Origin(cell.origin);
  std::unordered_set<int> actors;
  for (const int actor : cell.sourceActors)
    Demand(actor >= 1 && actors.insert(actor).second, "Invalid/duplicate cell source actor");
}

void ValidateFragment(const CollisionStreamingFragment& fragment, const CellsByID& cells,
                      std::unordered_set<std::string>& files) {
  const auto cell = cells.find(fragment.cell);
  // File names are compared without regard to case: "Rock.glb" and "rock.glb" count as duplicates.
  Demand(cell != cells.end() && ContentDeliveryIndex::SafePath(fragment.file) && fragment.file.ends_with(".glb") &&
             files.insert(ToUpper(fragment.file)).second &&
             ContentDeliveryIndex::SafePath(fragment.sourceTriangleMapping) &&
             fragment.sourceTriangleMapping.ends_with(".json") && fragment.triangles >= 0,
         "Invalid collision fragment identity");
  Data::Origin(fragment.origin);
  // Compared exactly, with no tolerance. Cells are chosen by the cell's origin but terrain is
  // placed by the fragment's, so the two must agree.
  Demand(fragment.origin == cell->second->origin, "Fragment/cell origins differ");
}

}  // namespace

bool CollisionStreamingData::Finite(double value) { return std::isfinite(value); }

void CollisionStreamingData::Origin(const GltfPoint& values) {
  Demand(values.size() == 3, "Source collision origin missing");
  for (const double value : values)
    Demand(Finite(value) && std::abs(value) <= FarthestMetres, "Invalid source collision origin");
}

void CollisionStreamingData::Validate(const CollisionStreamingIndex& index) {
  Demand(index.schemaVersion == 1 && Finite(index.cellSizeMetres) && index.cellSizeMetres > 0 &&
             index.cellSizeMetres <= LargestCell && !index.cells.empty() && index.cells.size() <= MostEntries &&
             index.environmentFragments && index.environmentFragments->size() <= MostEntries,
         "Invalid collision streaming index");
  const std::vector<CollisionStreamingFragment>& fragments = *index.environmentFragments;

  CellsByID cells;
  for (const CollisionStreamingCell& cell : index.cells) ValidateCell(cell, cells);
  std::unordered_set<std::string> files;
  for (const CollisionStreamingFragment& fragment : fragments) ValidateFragment(fragment, cells, files);

  std::unordered_set<int> listed;
  for (const CollisionStreamingCell& cell : index.cells) {
    for (const int place : *cell.environmentFragments) {
      // The range is tested before the index is used. A fragment must also name the very cell that
      // lists it.
      Demand(place >= 0 && place < std::ssize(fragments) && fragments[place].cell == cell.id &&
                 listed.insert(place).second,
             "Invalid/duplicate collision cell fragment reference");
    }
  }
  // `listed` holds only valid, distinct indices, so equal sizes mean that each fragment is listed
  // exactly once. With 3 fragments and only 0 and 2 listed, 2 differs from 3 and the index is
  // rejected.
  Demand(listed.size() == fragments.size(), "Unreferenced collision fragment");
}

}  // namespace orvessa
