#pragma once

#include <string>

#include "host/loading/neighbour_windows.h"
#include "host/loading/region_packs.h"
#include "runtime/task.h"

namespace orvessa {

// Builds the neighbours that come as one pack before the player gets there. One that fails is left to its chunks.
class PackNeighbours final : public MainTasks {
 public:
  PackNeighbours(StreamState& stream, RegionIndex& index, NeighbourMetadata& metadata, RegionPacks& packs,
                 NeighbourWindows& neighbours)
      : stream(stream), index(index), metadata(metadata), packs(packs), neighbours(neighbours) {}
  ~PackNeighbours() { StopTasks(); }

  // Those within so many of the server's units; gives how many it has built.
  Task<int> PreloadPackNeighbours(Vec3 position, double nearUnits, CancelToken token);
  // All of them, in the background. `after` is for the log.
  Task<> BuildNeighbours(Vec3 position, std::string after);
  void AbandonPackNeighbours();

 private:
  Task<bool> LoadPackNeighbour(std::string job, CancelToken token);
  Task<bool> BuildPackNeighbour(SharedRegion region, CancelToken token);

  StreamState& stream;
  RegionIndex& index;
  NeighbourMetadata& metadata;
  RegionPacks& packs;
  NeighbourWindows& neighbours;
  CancelSource generation;  // of the loads that are still wanted
};

}  // namespace orvessa
