#pragma once

#include <string>

#include "host/regions/loaded_region.h"
#include "host/world_host.h"

namespace orvessa {

class HostWorld;

// Opens the world around the player, and closes it.
class NetworkWorld final : public MainTasks {
 public:
  explicit NetworkWorld(HostWorld& world) : world(world) {}
  ~NetworkWorld() { StopTasks(); }

  // See WorldHost. A failure leaves no region loaded.
  Task<> OpenNetworkWorld(Vec3 position, CancelToken token, WorldHost::PhaseSink progress,
                          WorldHost::FractionSink completed, WorldHost::Surface surface);
  void CloseNetworkWorld();
  // The main region and all its neighbours.
  void UnloadRegion();
  bool NetworkRegionChanged(Vec3 position) const;
  void FollowNetworkPlayer(Vec3 position);

 private:
  struct Opening;

  Task<> Open(Opening* run);
  bool TryReuse(const std::string& job, Vec3 position);
  Task<> Publish(Opening* run);
  void LogTiming(const Opening& run) const;

  HostWorld& world;
  std::optional<CancelSource> opening;  // of the one that runs
};

}  // namespace orvessa
