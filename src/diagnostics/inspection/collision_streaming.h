#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "settings/base.h"

namespace orvessa {

using GltfPoint = std::vector<double>;  // x, y and z in metres, as in the files: y is up, and x is the engine's -x

// A square of a region.
struct CollisionStreamingCell {
  std::string id;
  std::optional<std::vector<int>> environmentFragments;  // indices in the list of the region's index
  std::vector<int> sourceActors;                         // ids of the actors
  GltfPoint origin;                                      // the corner with the smallest x and z
};
void Fields(auto& json, CollisionStreamingCell& cell) {
  json("id", cell.id);
  json("environment_fragments", cell.environmentFragments);
  json("source_actors", cell.sourceActors);
  json("origin_gltf_metres_y_up", cell.origin);
}

// A piece of the terrain.
struct CollisionStreamingFragment {
  std::string cell, file, sourceTriangleMapping;
  GltfPoint origin;
  int triangles = 0;
};
void Fields(auto& json, CollisionStreamingFragment& fragment) {
  json("cell", fragment.cell);
  json("file", fragment.file);
  json("source_triangle_mapping", fragment.sourceTriangleMapping);
  json("origin_gltf_metres_y_up", fragment.origin);
  json("triangles", fragment.triangles);
}

// Assigns the collision geometry of a region to cells: the file "collision-streaming.json".
struct CollisionStreamingIndex {
  int schemaVersion = 0;
  double cellSizeMetres = 0;
  std::vector<CollisionStreamingCell> cells;
  std::optional<std::vector<CollisionStreamingFragment>> environmentFragments;
};
void Fields(auto& json, CollisionStreamingIndex& index) {
  json("schema_version", index.schemaVersion);
  json("cell_size_metres", index.cellSizeMetres);
  json("cells", index.cells);
  json("environment_fragments", index.environmentFragments);
}

// All errors are DataErrors.
struct CollisionStreamingData {
  static constexpr std::size_t MostEntries = 65'536;
  static constexpr double FarthestMetres = 1e8;
  static constexpr std::string_view IndexSuffix = "/collision-streaming.json";

  static void Validate(const CollisionStreamingIndex& index);
  static void Origin(const GltfPoint& values);
  static bool Finite(double value);
};

}  // namespace orvessa
