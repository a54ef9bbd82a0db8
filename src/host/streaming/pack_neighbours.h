#pragma once

#include <string>

#include "host/loading/neighbour_regions.h"
#include "host/loading/region_packs.h"
#include "runtime/task.h"

namespace orvessa {

// Builds neighbours that have a pack before the player reaches them. If that fails, the neighbour is streamed in
// chunks.
class PackNeighbours final : public MainTasks {
 public:
  PackNeighbours(StreamState& stream, RegionIndex& index, NeighbourMetadata& metadata, RegionPacks& packs,
                 NeighbourRegions& neighbours)
      : stream(stream), index(index), metadata(metadata), packs(packs), neighbours(neighbours) {}
  ~PackNeighbours() { StopTasks(); }

  // Builds the packs within `nearUnits` server units; returns their number.
  Task<int> PreloadPackNeighbours(Vec3 position, double nearUnits, CancelToken token);
  // Builds all of them in the background. `after` is for the log.
  Task<> BuildNeighbours(Vec3 position, std::string after);
  void AbandonPackNeighbours();

 private:
  Task<bool> LoadPackNeighbour(std::string job, CancelToken token);
  Task<bool> BuildPackNeighbour(SharedRegion region, CancelToken token);

  StreamState& stream;
  RegionIndex& index;
  NeighbourMetadata& metadata;
  RegionPacks& packs;
  NeighbourRegions& neighbours;
  CancelSource generation;  // cancelled when the loads are no longer wanted
};

}  // namespace orvessa
