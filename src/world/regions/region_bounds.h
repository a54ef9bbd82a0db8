#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// Box in the metres of the source files, whose x axis is the reverse of the engine's. Every function here validates it
// first and throws DataError for an invalid one.
struct RegionTerrainBounds {
  std::vector<double> min, max;

  void Validate() const;
  Vec3 GetEngineCenter() const;
  // Distance from which a viewer sees the whole box.
  float GetInspectionDistance() const;

  bool operator==(const RegionTerrainBounds&) const = default;
};
void Fields(auto& json, RegionTerrainBounds& box) {
  json("min", box.min);
  json("max", box.max);
}

// The bounds that a region's index declares.
struct RegionSourceBounds {
  static constexpr const char* GlobalMetres = "gltf-global-metres";

  int schemaVersion = 0;
  std::optional<RegionTerrainBounds> terrainBounds, geometryBounds, cameraBounds;
  std::string cameraBoundsSource, boundsCoordinateSystem;

  // Returns the terrain's box or, without a terrain, that of all geometry.
  const RegionTerrainBounds& GetSourceBounds() const;
  // The maximum edges belong to the neighbouring regions.
  bool ContainsEngineXZ(double x, double z) const;
};
void Fields(auto& json, RegionSourceBounds& bounds) {
  json("schema_version", bounds.schemaVersion);
  json("terrain_bounds", bounds.terrainBounds);
  json("geometry_bounds", bounds.geometryBounds);
  json("camera_bounds", bounds.cameraBounds);
  json("camera_bounds_source", bounds.cameraBoundsSource);
  json("bounds_coordinate_system", bounds.boundsCoordinateSystem);
}

// The file region.json.
struct Region : RegionSourceBounds {
  static constexpr const char* FileSuffix = "/region.json";

  // Only a region without a chunk catalog lists its parts here.
  struct Chunk {
    std::string id, file;  // the file lies beside region.json
    std::vector<double> origin;
  };
  std::vector<Chunk> chunks;
};
void Fields(auto& json, Region::Chunk& chunk) {
  json("id", chunk.id);
  json("file", chunk.file);
  json("origin", chunk.origin);
}
void Fields(auto& json, Region& region) {
  Fields(json, static_cast<RegionSourceBounds&>(region));
  json("chunks", region.chunks);
}

// Throws DataError for repeated or look-alike members and for invalid bounds.
Region DecodeRegion(std::string_view text);

}  // namespace orvessa
