/*
 * Looks up, collects and narrows down the chunks of a plan, keeping its byte total in step with
 * them.
 */
#include "world/streaming/region_plan.h"

#include <algorithm>

namespace orvessa {

ChunkIds RegionPlan::Ids() const {
  ChunkIds ids;
  ids.reserve(chunks.size());
  for (const PlannedChunk& chunk : chunks) ids.push_back(chunk.id);
  return ids;
}

const PlannedChunk* RegionPlan::Find(const std::string& id) const {
  const auto found = std::ranges::find(chunks, id, &PlannedChunk::id);
  return found == chunks.end() ? nullptr : &*found;
}

void RegionPlan::Add(PlannedChunk chunk) {
  // The size must be read before the chunk is moved away, and the closure must not be null.
  perChunkFileBytes += chunk.closure->bytes;
  chunks.push_back(std::move(chunk));
}

// Timings and closure counts are not carried over. An unknown id throws.
RegionPlan RegionPlan::Only(const ChunkIds& ids) const {
  RegionPlan part;
  for (const std::string& id : ids) {
    const PlannedChunk* chunk = Find(id);
    if (!chunk) throw ArgumentError("Selected dependency plan belongs to another world window");
    part.Add(*chunk);
  }
  return part;
}

}  // namespace orvessa
