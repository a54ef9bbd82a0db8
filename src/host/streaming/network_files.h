#pragma once

#include <string>

#include "host/regions/neighbour_metadata.h"

namespace orvessa {

// Prepares the entry at a position: the region's catalog, the plan of its first chunks, and the files of the player's
// body.
class NetworkFiles final : public MainTasks {
 public:
  NetworkFiles(const StreamState& stream, StreamWork& work, RegionIndex& index, NeighbourMetadata& metadata,
               ContentJobs& jobs)
      : stream(stream), work(work), index(index), metadata(metadata), jobs(jobs) {}
  ~NetworkFiles() { StopTasks(); }

  // Cancels the preparation that is already running. Does nothing without game delivery.
  Task<> EnsureNetworkFiles(Vec3 position, std::string model, CancelToken token, GameProgressSink progress);

 private:
  Task<> Prepare(Vec3 position, std::string model, CancelToken token, GameProgressSink progress);
  Task<> PrepareModel(std::string model, CancelToken token, GameProgressSink progress);

  const StreamState& stream;
  StreamWork& work;
  RegionIndex& index;
  NeighbourMetadata& metadata;
  ContentJobs& jobs;
};

}  // namespace orvessa
