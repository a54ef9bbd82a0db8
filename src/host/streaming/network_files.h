#pragma once

#include <string>

#include "host/regions/neighbour_metadata.h"

namespace orvessa {

// Gets ready what entering at a place needs: the region's catalogue, the plan of its first chunks, and the files of
// the own body.
class NetworkFiles final : public MainTasks {
 public:
  NetworkFiles(const StreamState& stream, StreamWork& work, RegionIndex& index, NeighbourMetadata& metadata,
               ContentJobs& jobs)
      : stream(stream), work(work), index(index), metadata(metadata), jobs(jobs) {}
  ~NetworkFiles() { StopTasks(); }

  // It ends the one that runs. Without game delivery there is nothing to do.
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
