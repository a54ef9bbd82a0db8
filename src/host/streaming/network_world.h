#pragma once

#include <string>

#include "host/loading/region_loader.h"
#include "host/streaming/main_region_passes.h"
#include "host/streaming/region_crossing.h"

namespace orvessa {

// Opens the world around the player, and closes it.
class NetworkWorld final : public MainTasks {
 public:
  struct Helpers {
    RegionIndex& index;
    StreamInterest& interest;
    NeighbourRegions& neighbours;
    PackNeighbours& packNeighbours;
    MainRegionPasses& primary;
    RegionLoader& loader;
    RegionCrossing& crossing;
    Event<>& unloading;  // StreamedWorld::RegionUnloading
  };

  NetworkWorld(StreamState& stream, StreamWork& work, StreamFailures& failures, const Helpers& helpers)
      : stream(stream), work(work), failures(failures), with(helpers) {}
  ~NetworkWorld() { StopTasks(); }

  // See WorldHost. A failure leaves no region loaded.
  Task<> OpenNetworkWorld(Vec3 position, CancelToken token, WorldHost::PhaseSink progress,
                          WorldHost::FractionSink completed, WorldHost::Surface surface);
  void CloseNetworkWorld();
  // Unloads the main region and all its neighbours.
  void UnloadRegion();
  void FollowNetworkPlayer(Vec3 position);

 private:
  struct Opening;

  Task<> Open(Opening* run);
  bool TryReuse(const std::string& job, Vec3 position);
  Task<> Publish(Opening* run);
  void LogTiming(const Opening& run) const;

  StreamState& stream;
  StreamWork& work;
  StreamFailures& failures;
  const Helpers with;
  std::optional<CancelSource> opening;  // cancels the opening that is running
};

}  // namespace orvessa
