#pragma once

#include "host/streaming/stream_state.h"

namespace orvessa {

class HostWorld;

// Hears of each step before the player takes it, and sees to it that its floor is the first thing to be loaded.
class StreamCoverage {
 public:
  explicit StreamCoverage(HostWorld& world) : world(world) {}

  void RequestNetworkStreamCoverage(CoverageStep step);
  void RetryNetworkStreamCoverage(CoverageStep step);

 private:
  void StepIntoMainRegion(CoverageStep step);
  void YieldToFloor(Vec3 to);

  HostWorld& world;
};

}  // namespace orvessa
