#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "world/regions/mobile_world_policy.h"
#include "world/regions/region_bounds.h"
#include "world/regions/region_stream_chunk.h"

namespace orvessa {

// Numbers are those of the source files, whose x runs against the engine's.
struct RegionStreamingPart {
  std::string id;
  ProfileMipFile geometry;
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
  ProfileMipFile regionIndex;
  std::vector<RegionStreamingPart> chunks;
};
void Fields(auto& json, RegionStreamingManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("region_index", manifest.regionIndex);
  json("chunks", manifest.chunks);
}

// What somebody wants to have around him. Distances are metres.
struct CircularInterest {
  Vec3 center{};
  double radius = 0, nearRadius = 0;
  double hysteresis = 0;  // so far beyond the radius a retained chunk stays
  Vec2 direction{};       // x and z of the way he walks; zero: he stands
  double ahead = 0;       // so far beyond the radius his way is wanted
  RegionView view{};
  int viewSector = MobileWorldPolicy::NoSector;
};

// The chunks of one region, and the ways to choose among them. It loads nothing. Immutable, for any thread.
class RegionStreamingCatalog {
 public:
  static constexpr std::size_t MostChunks = 4096;

  // DataError unless it belongs to `region`, and the job has `declared` every file that it names.
  RegionStreamingCatalog(const RegionStreamingManifest& source, const ProfileMipFile& region,
                         const std::vector<ProfileMipFile>& declared);

  int Count() const { return int(chunks.size()); }
  bool Contains(const std::string& id) const { return places.contains(id); }
  const RegionStreamChunk& Chunk(const std::string& id) const;

  // These give their ids sorted. ArgumentError for a position that is not finite, or a negative margin.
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
