#pragma once

#include <optional>

#include "host/regions/region_index.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {

// Chunks that carry the player now or after his next step. They are loaded before all others and never released.
class StreamFloor {
 public:
  static constexpr double StandingMargin = 4, PassingMargin = 0.75;  // metres around a point that count as its floor

  StreamFloor(const StreamState& stream, const RegionIndex& index) : stream(stream), index(index) {}

  // All three functions return sorted lists. Returns the floor of the main region: around the player, along his step,
  // and the chunk that actually carries him. Valid until the next call.
  const ChunkIds& RequiredNetworkChunks() const;
  // Returns the chunks of a region that a step needs.
  ChunkIds RequiredOwnedNetworkChunks(const LoadedRegion& region, CoverageStep step) const;
  // Returns the chunks of a region that carry the player now or after his next step.
  ChunkIds ProtectedOwnedNetworkChunks(const LoadedRegion& region) const;

 private:
  // Everything that the floor depends on.
  struct FloorKey {
    ObjectId root = 0;
    std::optional<Vec3> position{};
    std::optional<CoverageStep> coverage{};
    GroundCellStamp here{}, ahead{};
    bool operator==(const FloorKey&) const = default;
  };

  ChunkIds FindRequiredChunks() const;

  const StreamState& stream;
  const RegionIndex& index;
  mutable std::optional<FloorKey> floorKey;
  mutable ChunkIds floor;
};

// Returns all ids of both lists, sorted and without duplicates.
ChunkIds Union(ChunkIds some, const ChunkIds& more);

}  // namespace orvessa
