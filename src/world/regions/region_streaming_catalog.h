#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "world/regions/mobile_world_policy.h"
#include "world/regions/region_bounds.h"
#include "world/regions/region_stream_chunk.h"

namespace orvessa {

// One chunk in the catalog. Coordinates are those of the source files, whose x axis is the reverse of the engine's.
struct RegionStreamingPart {
  std::string id;
  DeclaredFile geometry;
  std::vector<double> origin;
  RegionTerrainBounds bounds;
};
void Fields(auto& json, RegionStreamingPart& part) {
  json("id", part.id);
  json("geometry", part.geometry);
  json("origin", part.origin);
  json("bounds", part.bounds);
}

// The file region-streaming.json, which lies beside region.json.
struct RegionStreamingManifest {
  static constexpr const char* FileSuffix = "/region-streaming.json";

  int schemaVersion = 0;
  DeclaredFile regionIndex;
  std::vector<RegionStreamingPart> chunks;
};
void Fields(auto& json, RegionStreamingManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("region_index", manifest.regionIndex);
  json("chunks", manifest.chunks);
}

// Area that a viewer needs around him. Distances are metres.
struct CircularInterest {
  Vec3 center{};
  double radius = 0, nearRadius = 0;
  double hysteresis = 0;  // distance beyond the radius at which a retained chunk still stays
  Vec2 direction{};       // x and z of the walking direction; zero while standing
  double ahead = 0;       // distance beyond the radius that is needed along the walking direction
  RegionView view{};
  int viewSector = MobileWorldPolicy::NoSector;
};

// The chunks of one region, and the ways to choose among them. It loads nothing. Immutable, for any thread.
class RegionStreamingCatalog {
 public:
  static constexpr std::size_t MostChunks = 4096;

  // Throws DataError unless `source` belongs to `region` and `declared`, the job's files, contains every file that it
  // names.
  RegionStreamingCatalog(const RegionStreamingManifest& source, const DeclaredFile& region,
                         const std::vector<DeclaredFile>& declared);

  int Count() const { return int(chunks.size()); }
  const RegionStreamChunk& Chunk(const std::string& id) const;

  // The functions below return sorted ids. ArgumentError for a position that is not finite, or a negative margin.
  ChunkIds Around(Vec3 position, double margin) const;
  ChunkIds Column(Vec3 position) const;  // at any height
  ChunkIds AroundOrColumn(Vec3 position, double margin) const;
  ChunkIds Select(const RegionFrustum& planes, double prefetchMargin, const ChunkIds& retained,
                  double hysteresis) const;

  // The most urgent first.
  ChunkIds SelectCircular(const CircularInterest& interest, const ChunkIds& retained = {}) const;

 private:
  template <class F>
  ChunkIds Sorted(F wanted) const;
  std::vector<bool> Held(const ChunkIds& retained) const;

  std::vector<RegionStreamChunk> chunks;
  std::unordered_map<std::string, std::size_t> places;
};

}  // namespace orvessa
