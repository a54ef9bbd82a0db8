#pragma once

#include <limits>
#include <optional>
#include <string>
#include <unordered_map>

#include "host/interest/visibility_filter.h"
#include "host/regions/stream_work.h"

namespace orvessa {

// Chunks that should be visible to the player, their urgency and their texture resolution. Distances are metres.
class StreamInterest {
 public:
  static constexpr std::int64_t HeavyChunkBytes = 4 << 20;
  static constexpr double ViewPlanesReach = 32;  // a view taken farther away is ignored

  using ChunkCosts = std::unordered_map<std::string, std::int64_t>;
  struct Candidates {
    ChunkIds circle;  // all chunks that are wanted
    ChunkIds nearby;  // the part of the circle that one pass may load
  };

  StreamInterest(const StreamState& stream, StreamWork& work, VisibilityFilter& visibility)
      : stream(stream), work(work), visibility(visibility) {}

  // Returns whether the player has moved far enough to determine his direction.
  bool ObserveNetworkStreamingMovement(Vec3 position);
  void ResetNetworkStreamingMovement();
  // x and z of the direction; zero when the player has stood for a while.
  Vec2 NetworkStreamingDirection() const;

  // The following limits shrink for 30 s after a memory warning.
  void ObserveMemoryPressure();
  bool UnderMemoryPressure() const;
  double NetworkNearRadius() const;
  double NetworkForwardDistance() const;
  ResidencyLimits NetworkViewLimits() const;
  double NetworkViewRadius() const;

  void ObserveView(Vec3 forward, const RegionFrustum& planes);
  void ForgetView();
  RegionView NetworkViewPlanes(Vec3 center) const;
  int ViewSector() const { return viewSector; }

  ChunkIds SelectNetworkView(const LoadedRegion& region, const RegionView& view, Vec3 center,
                             const ChunkIds& retained) const;
  // Returns the chunks of a region's circle that one pass may load.
  ChunkIds StageNetworkView(const LoadedRegion& region, const ChunkIds& required, const RegionView& view,
                            Vec3 center) const;
  // The same for the main region. Also counts the missing chunks, and allows more per pass when there are many.
  Candidates MainNetworkViewCandidates(const ChunkIds& required, const RegionFrustum& view);
  LoadedRegion::ViewInterest AdjacentViewInterest(const LoadedRegion& region, Vec3 center) const;
  void ObserveMissing(int wanted, int missingInCircle, int missingInView);
  int NetworkCircleWanted() const { return circleWanted; }
  // Result of a pass: the radius that the budget can fill, and the cost of the chunks by NetworkChunkKey.
  void ObserveSelection(double fitDistance, ChunkCosts costs);
  double FitDistance() const { return fitDistance; }

  int ChunkMipSkip(const RegionStreamChunk& chunk, const std::string& job) const;
  int NetworkChunkLoadPriority(const RegionStreamChunk& chunk) const;

 private:
  struct TakenView {
    RegionFrustum planes;
    Vec3 at;
  };

  const MemoryTier& Tier() const;
  bool HasBacklog() const;
  void CountMissing(const ChunkIds& circle, const RegionFrustum& view);

  const StreamState& stream;
  StreamWork& work;
  VisibilityFilter& visibility;
  std::optional<Vec3> lastSample;
  Vec2 direction{};
  double directionUntil = 0;
  std::optional<TakenView> takenView;
  int viewSector = MobileWorldPolicy::NoSector;
  int circleWanted = 0, viewMissingPeak = 0;
  double memoryPressureUntil = 0;
  double fitDistance = std::numeric_limits<double>::infinity();
  ChunkCosts chunkCosts;
};

}  // namespace orvessa
