#pragma once

#include <string>

#include "host/world_host.h"

namespace orvessa {

class HostWorld;

// Gets ready what entering at a place needs: the region's catalogue, the plan of its first chunks, and the files of
// the own body.
class NetworkFiles final : public MainTasks {
 public:
  explicit NetworkFiles(HostWorld& world) : world(world) {}
  ~NetworkFiles() { StopTasks(); }

  // It ends the one that runs. Without game delivery there is nothing to do.
  Task<> EnsureNetworkFiles(Vec3 position, std::string model, CancelToken token, GameProgressSink progress);

 private:
  Task<> Prepare(Vec3 position, std::string model, CancelToken token, GameProgressSink progress);
  Task<> PrepareModel(std::string model, CancelToken token, GameProgressSink progress);

  HostWorld& world;
};

}  // namespace orvessa
