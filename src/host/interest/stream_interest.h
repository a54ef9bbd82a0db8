#pragma once

#include <limits>
#include <optional>
#include <string>
#include <unordered_map>

#include "host/interest/visibility_filter.h"
#include "host/regions/stream_work.h"

namespace orvessa {

// Which chunks the player wants to see, how urgently and how sharp. Distances are metres.
class StreamInterest {
 public:
  static constexpr std::int64_t HeavyChunkBytes = 4 << 20;
  static constexpr double ViewPlanesReach = 32;  // a view that was taken farther away says nothing about here

  using ChunkCosts = std::unordered_map<std::string, std::int64_t>;
  struct Candidates {
    ChunkIds circle;  // all that is wanted
    ChunkIds nearby;  // of these, what one pass is offered
  };

  StreamInterest(const StreamState& stream, StreamWork& work, VisibilityFilter& visibility)
      : stream(stream), work(work), visibility(visibility) {}

  // Gives whether he has gone far enough to tell his direction.
  bool ObserveNetworkStreamingMovement(Vec3 position);
  void ResetNetworkStreamingMovement();
  // x and z; zero when he has stood for a while.
  Vec2 NetworkStreamingDirection() const;

  // All of these shrink for 30 s after memory was short.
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
  // What one pass is offered of a region's circle.
  ChunkIds StageNetworkView(const LoadedRegion& region, const ChunkIds& required, const RegionView& view,
                            Vec3 center) const;
  // The same for the main region. It also counts what is missing, and hurries when that is much.
  Candidates MainNetworkViewCandidates(const ChunkIds& required, const RegionFrustum& view);
  LoadedRegion::ViewInterest AdjacentViewInterest(const LoadedRegion& region, Vec3 center) const;
  void ObserveMissing(int wanted, int missingInCircle, int missingInView);
  int NetworkCircleWanted() const { return circleWanted; }
  // What a pass has found: the radius that the budget can fill, and what the chunks cost by NetworkChunkKey.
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
