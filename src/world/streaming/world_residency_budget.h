#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "world/regions/region_stream_chunk.h"

namespace orvessa {

// How much of the world may be in memory. The bytes are those of the chunks' files.
struct ResidencyLimits {
  int chunks = 0;
  std::int64_t fileBytes = 0;

  bool Allows(int count, std::int64_t bytes) const { return count <= chunks && bytes <= fileBytes; }
  bool operator==(const ResidencyLimits&) const = default;
};

// What a device with so much memory streams. Distances are metres.
struct MemoryTier {
  double viewRadius, nearRadius;
  ResidencyLimits limits;

  static const MemoryTier& For(int megabytes);
};
inline constexpr ResidencyLimits WidestResidency{192, std::int64_t{384} << 20};

struct WorldResidencyCandidate {
  int owner = 0;  // which region's
  std::string id;
  std::int64_t fileBytes = 0;
  bool required = false, resident = false;
  int priority = 0;  // lower ones first
  int order = 0;     // its place in its owner's plan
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

  // All that is required, or a DataError; then the rest as far as it fits. The same input gives the same plan.
  static WorldResidencyBudgetPlan Select(int owners, const std::vector<WorldResidencyCandidate>& candidates,
                                         ResidencyLimits limits, int viewSector);
};

}  // namespace orvessa
