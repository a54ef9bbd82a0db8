#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "world/regions/region_stream_chunk.h"

namespace orvessa {

// Limits for the part of the world in memory. The bytes are those of the chunks' files.
struct ResidencyLimits {
  int chunks = 0;
  std::int64_t fileBytes = 0;

  bool Allows(int count, std::int64_t bytes) const { return count <= chunks && bytes <= fileBytes; }
  bool operator==(const ResidencyLimits&) const = default;
};

// Streaming distances, in metres, and limits for a device with a given amount of memory.
struct MemoryTier {
  double viewRadius, nearRadius;
  ResidencyLimits limits;

  static const MemoryTier& For(int megabytes);
};
inline constexpr ResidencyLimits WidestResidency{192, std::int64_t{384} << 20};

struct WorldResidencyCandidate {
  int owner = 0;  // index of the region
  std::string id;
  std::int64_t fileBytes = 0;
  bool required = false, resident = false;
  int priority = 0;  // lower ones first
  int order = 0;     // position in its owner's plan
  double distanceSquared = 0;
  int sector = 0;
};

struct WorldResidencyBudgetPlan {
  std::vector<std::pair<int, std::string>> admitted;  // owner and id, the most urgent first
  std::int64_t fileBytes = 0;
  bool deferredOptional = false;  // there is room for more than one pass admits

  int ChunkCount() const { return int(admitted.size()); }
  ChunkIds ChunksFor(int owner) const;
};

// Shares one budget among the main region and its neighbours.
struct WorldResidencyBudget {
  static constexpr int MaximumOwners = 9, MaximumCandidatesPerOwner = 192, MaximumNewOptionalPerPass = 20;

  // Admits all required chunks, or throws DataError; then the others as far as they fit. The same input gives the same
  // plan.
  static WorldResidencyBudgetPlan Select(int owners, const std::vector<WorldResidencyCandidate>& candidates,
                                         ResidencyLimits limits, int viewSector);
};

}  // namespace orvessa
