#pragma once

#include <optional>
#include <string>

#include "host/streaming/stream_state.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {

class HostWorld;

// Sees to it that the floor under the player and under his next step comes before everything else and never goes; and
// starts a stream that has failed again.
class StreamCoverage {
 public:
  static constexpr double StandingMargin = 4, PassingMargin = 0.75;  // metres around a point that count as its floor

  explicit StreamCoverage(HostWorld& world) : world(world) {}

  void RequestNetworkStreamCoverage(CoverageStep step);
  void RetryNetworkStreamCoverage(CoverageStep step);

  // All three sorted. The floor of the main region: around the player, along his step, and what really carries him.
  // Good until the next call.
  const ChunkIds& RequiredNetworkChunks() const;
  // What a step needs of a region.
  ChunkIds RequiredOwnedNetworkChunks(const LoadedRegion& region, CoverageStep step) const;
  // Those of a region on which he stands, or will.
  ChunkIds ProtectedOwnedNetworkChunks(const LoadedRegion& region) const;

  void Fail(std::string failure, const std::exception& error);
  // In every frame. It waits 3 s, and twice as long after each further failure.
  void RecoverFailedNetworkStream();
  // Something that only the eye misses.
  void ReportNetworkOptionalFailure(const std::exception& error);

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
  void StepIntoMainRegion(CoverageStep step);
  void YieldToFloor(Vec3 to);
  void StartAgain(std::string_view reason);

  HostWorld& world;
  std::optional<double> failedAt;
  double optionalFailuresSince = 0;
  int optionalFailures = 0;
  mutable std::optional<FloorKey> floorKey;
  mutable ChunkIds floor;
};

// Sorted, each once.
ChunkIds Union(ChunkIds some, const ChunkIds& more);

}  // namespace orvessa
