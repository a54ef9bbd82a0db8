#pragma once

#include <map>
#include <string>

#include "host/streaming/stream_state.h"
#include "runtime/task.h"

namespace orvessa {

class HostWorld;

// Takes the player over a border without a loading screen, and builds the packs around him before he gets there.
class RegionCrossing final : public MainTasks {
 public:
  static constexpr double CrossingHoldUnits = 1200;  // in the server's units

  explicit RegionCrossing(HostWorld& world) : world(world) {}
  ~RegionCrossing() { StopTasks(); }

  bool TrySeamlessRegionCrossing(Vec3 position);
  bool HoldRegionCrossing(Vec3 position) const;
  // The neighbour under the position, if it is ready and has ground there, and the main region change their roles.
  bool TryPromoteAdjacentNetworkWorld(Vec3 position);

  // Those within so many of the server's units; gives how many it has built. One that fails is left to its chunks.
  Task<int> PreloadPackNeighbours(Vec3 position, double nearUnits, CancelToken token);
  // All of them, in the background. `after` is for the log.
  Task<> BuildNeighbours(Vec3 position, std::string after);
  void AbandonPackNeighbours();
  // By job: whether it has a pack, as far as is known.
  const std::map<std::string, bool>& PackNeighboursLoading() const { return packNeighboursLoading; }

 private:
  Task<bool> LoadPackNeighbour(std::string job, CancelToken token);
  Task<bool> BuildPackNeighbour(SharedRegion region, CancelToken token);

  HostWorld& world;
  CancelSource generation;  // of the loads that are still wanted
  std::map<std::string, bool> packNeighboursLoading;
};

}  // namespace orvessa
