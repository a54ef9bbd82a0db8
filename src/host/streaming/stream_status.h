/*
 * Reports on world streaming from objects that it merely borrows: the const methods total or
 * describe their state on request, while ObserveFrame may also change this object's own members
 * and belongs in the frame loop.
 */
#pragma once

#include <cstdint>
#include <string>

#include "host/geometry/geometry_import.h"
#include "host/interest/stream_interest.h"
#include "host/regions/neighbour_metadata.h"
#include "host/regions/stream_failures.h"

namespace orvessa {

struct RegionPlan;

// Streaming information for developers: a line for their panel, counters for a recording, and slow frames.
class StreamStatus {
 public:
  // Over all regions.
  struct Sums {
    int resident = 0, loading = 0, pendingRequests = 0;
    std::int64_t plannedFileBytes = 0;
  };

  StreamStatus(const StreamState& stream, const StreamWork& work, const StreamFailures& failures,
               const StreamInterest& interest, const NeighbourMetadata& metadata, GeometryImport& geometry)
      : stream(stream), work(work), failures(failures), interest(interest), metadata(metadata), geometry(geometry) {}

  Sums Sum() const;
  std::string DescribeStreaming() const;
  // In every frame.
  void ObserveFrame();

 private:
  void SampleWorldPerformance() const;

  // These references are bound in the constructor, so the objects behind them must outlive this
  // one. Geometry is not const, so even the const methods here can call its modifying operations.
  const StreamState& stream;
  const StreamWork& work;
  const StreamFailures& failures;
  const StreamInterest& interest;
  const NeighbourMetadata& metadata;
  GeometryImport& geometry;
  int slowFrameLogs = 0;
  double nextSlowFrameLog = 0;
};

void ObserveNetworkPlan(const StreamState& stream, const RegionPlan& plan);

}  // namespace orvessa
