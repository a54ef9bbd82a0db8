#pragma once

#include <optional>

#include "host/regions/region_index.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {

// Which chunks carry the player, or will after his next step. They come before everything else and never go.
class StreamFloor {
 public:
  static constexpr double StandingMargin = 4, PassingMargin = 0.75;  // metres around a point that count as its floor

  StreamFloor(const StreamState& stream, const RegionIndex& index) : stream(stream), index(index) {}

  // All three sorted. The floor of the main region: around the player, along his step, and what really carries him.
  // Good until the next call.
  const ChunkIds& RequiredNetworkChunks() const;
  // What a step needs of a region.
  ChunkIds RequiredOwnedNetworkChunks(const LoadedRegion& region, CoverageStep step) const;
  // Those of a region on which he stands, or will.
  ChunkIds ProtectedOwnedNetworkChunks(const LoadedRegion& region) const;

 private:
  // The floor stays the same for as long as this does.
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

// Sorted, each once.
ChunkIds Union(ChunkIds some, const ChunkIds& more);

}  // namespace orvessa
