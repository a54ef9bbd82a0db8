#pragma once

#include <cstdint>
#include <string>

namespace orvessa {

class HostWorld;
struct WorldWindowPlan;

// What the streaming tells developers: a line for their panel, counters for a recording, and slow frames.
class StreamStatus {
 public:
  // Over all regions.
  struct Sums {
    int resident = 0, loading = 0, pendingRequests = 0;
    std::int64_t plannedFileBytes = 0;
  };

  explicit StreamStatus(HostWorld& world) : world(world) {}

  Sums Sum() const;
  std::string DescribeStreaming() const;
  // These two in every frame.
  void SampleWorldPerformance() const;
  void ObserveWorldStreamFrame();
  void ObserveNetworkPlan(const WorldWindowPlan& plan) const;

 private:
  HostWorld& world;
  int slowFrameLogs = 0;
  double nextSlowFrameLog = 0;
};

}  // namespace orvessa
