#pragma once

#include <map>
#include <string>
#include <vector>

#include "world/world_tile.h"

namespace orvessa {

struct WorldLocationEntry {
  std::string jobId, sourcePackage, sourceSha256, status;
  int tileX = 0, tileY = 0;
  std::vector<double> serverMinXY, serverMaxXY;
  bool boundsMaxExclusive = false;
};
void Fields(auto& json, WorldLocationEntry& entry) {
  json("job_id", entry.jobId);
  json("source_package", entry.sourcePackage);
  json("source_sha256", entry.sourceSha256);
  json("status", entry.status);
  json("tile_x", entry.tileX);
  json("tile_y", entry.tileY);
  json("server_min_xy", entry.serverMinXY);
  json("server_max_xy", entry.serverMaxXY);
  json("bounds_max_exclusive", entry.boundsMaxExclusive);
}

// The file world-location-index.json.
struct WorldLocationManifest {
  int schemaVersion = 0, tileSize = 0;
  std::string coordinateSystem;
  std::vector<int> tileOffset;
  std::vector<WorldLocationEntry> locations;
};
void Fields(auto& json, WorldLocationManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("tile_size", manifest.tileSize);
  json("coordinate_system", manifest.coordinateSystem);
  json("tile_offset", manifest.tileOffset);
  json("locations", manifest.locations);
}

// Maps each tile to its map job. Immutable.
class WorldLocationCatalog {
 public:
  static constexpr const char *JobId = "world-location-index", *JobKind = "world-index";
  static constexpr const char* FileName = "world-location-index.json";
  static constexpr const char *CoordinateSystem = "orvessa-server", *PackageSuffix = ".unr";

  // DataError unless the index covers each of the prepared map jobs exactly once.
  WorldLocationCatalog(const WorldLocationManifest& source, const std::vector<std::string>& preparedJobs);

  // Returns the job's id; empty where there is no map.
  const std::string& Find(WorldTile tile) const;

 private:
  std::map<WorldTile, std::string> jobs;
};

}  // namespace orvessa
