#pragma once

#include <optional>

#include "host/streaming/stream_state.h"

namespace orvessa {

class HostWorld;

// Which chunks the player wants to see, how urgently and how sharp. Distances are metres.
class StreamInterest {
 public:
  static constexpr std::int64_t HeavyChunkBytes = 4 << 20;
  static constexpr double ViewPlanesReach = 32;  // a view that was taken farther away says nothing about here

  struct Candidates {
    ChunkIds circle;  // all that is wanted
    ChunkIds nearby;  // of these, what one pass is offered
  };

  explicit StreamInterest(HostWorld& world) : world(world) {}

  void ObserveNetworkStreamingMovement(Vec3 position);
  void ResetNetworkStreamingMovement();
  // x and z; zero when he has stood for a while.
  Vec2 NetworkStreamingDirection() const;

  // All of these shrink while memory is short.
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

  HostWorld& world;
  std::optional<Vec3> lastSample;
  Vec2 direction{};
  double directionUntil = 0;
  std::optional<TakenView> takenView;
  int viewSector = MobileWorldPolicy::NoSector;
  int circleWanted = 0, viewMissingPeak = 0;
};

}  // namespace orvessa
