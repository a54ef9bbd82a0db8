#pragma once

#include "host/streaming/main_region_passes.h"
#include "host/streaming/neighbour_requests.h"

namespace orvessa {

// Chooses the next loads: four times a second by what the main camera sees, and before each step of the player by the
// ground that he needs. It starts work, and never waits.
class StreamPump {
 public:
  static constexpr double ChoiceSeconds = 0.25;

  struct Helpers {
    const RegionIndex& index;
    StreamInterest& interest;
    const StreamFloor& floor;
    CirclePreparation& circle;
    NeighbourRegions& neighbours;
    MainRegionPasses& primary;
    NeighbourRequests& requests;
  };

  StreamPump(StreamState& stream, StreamWork& work, StreamFailures& failures, const Helpers& helpers)
      : stream(stream), work(work), failures(failures), with(helpers) {}

  // In every frame.
  void Update();
  void RequestNetworkStreamCoverage(CoverageStep step);
  void RetryNetworkStreamCoverage(CoverageStep step);
  void SetStreamingPaused(bool paused);
  void OnWorldMemoryPressure();
  // True when the pump has been idle for a while: nothing was loaded, merged or destroyed.
  bool IsAtRest() const;

 private:
  bool IsBusy() const;
  bool IsDue() const;
  void Choose();
  void ChooseForNetworkWorld(const RegionFrustum& view);
  void TakeTurns(const ChunkIds& required, const RegionFrustum& view);
  void HandOver(ChunkIds selection);
  void StepIntoMainRegion(CoverageStep step);
  void YieldToFloor(Vec3 to);

  StreamState& stream;
  StreamWork& work;
  StreamFailures& failures;
  const Helpers with;
  double busyAt = 0;
  bool primaryHadTurn = false;
};

}  // namespace orvessa
