#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "runtime/collections.h"
#include "world/regions/region_stream_chunk.h"

namespace orvessa {

struct CatalogDeliveryFile;

// All files that one chunk needs: its companion first. They are entries of the window's job.
struct ChunkClosure {
  std::vector<const CatalogDeliveryFile*> files;
  std::int64_t bytes = 0;
};

struct PlannedChunk {
  std::string id;
  Snapshot<ChunkClosure> closure;
};

// Which chunks of one region fit, and what they need. It is good while the window that made it lives.
struct WorldWindowPlan {
  std::vector<PlannedChunk> chunks;    // the mandatory ones first
  std::int64_t perChunkFileBytes = 0;  // a file that two chunks share counts twice

  // What it cost to make.
  double planningWallMilliseconds = 0, dependencyElapsedMilliseconds = 0;
  int cachedClosures = 0, createdClosures = 0;

  int Count() const { return int(chunks.size()); }
  ChunkIds Ids() const;
  const PlannedChunk* Find(const std::string& id) const;
  void Add(PlannedChunk chunk);
  // Some of its chunks, in a new order.
  WorldWindowPlan Only(const ChunkIds& ids) const;
};

}  // namespace orvessa
