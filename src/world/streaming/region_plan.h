#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "runtime/collections.h"
#include "world/regions/region_stream_chunk.h"

namespace orvessa {

struct CatalogDeliveryFile;

// All files that one chunk needs: its companion first. They are entries of the planner's job.
struct ChunkClosure {
  std::vector<const CatalogDeliveryFile*> files;
  std::int64_t bytes = 0;
};

struct PlannedChunk {
  std::string id;
  Snapshot<ChunkClosure> closure;
};

// Chunks of one region that fit the budget, and the files they need. Valid while the planner that made it exists.
struct RegionPlan {
  std::vector<PlannedChunk> chunks;    // the mandatory ones first
  std::int64_t perChunkFileBytes = 0;  // a file that two chunks share counts twice

  // Time spent on making the plan.
  double planningWallMilliseconds = 0, dependencyElapsedMilliseconds = 0;
  int cachedClosures = 0, createdClosures = 0;

  int Count() const { return int(chunks.size()); }
  ChunkIds Ids() const;
  const PlannedChunk* Find(const std::string& id) const;
  void Add(PlannedChunk chunk);
  // Returns a plan with only these chunks, in this order.
  RegionPlan Only(const ChunkIds& ids) const;
};

}  // namespace orvessa
