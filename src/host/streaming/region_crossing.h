#pragma once

#include "host/interest/streamed_ground.h"
#include "host/streaming/pack_neighbours.h"

namespace orvessa {

// Takes the player to another place without a loading screen: over a border, and by a short teleport.
class RegionCrossing {
 public:
  static constexpr double CrossingHoldUnits = 1200;  // in the server's units

  struct Helpers {
    const RegionIndex& index;
    StreamInterest& interest;
    StreamedGround& ground;
    NeighbourRegions& neighbours;
    PackNeighbours& packNeighbours;
  };

  RegionCrossing(StreamState& stream, StreamWork& work, const StreamFailures& failures, const Helpers& helpers)
      : stream(stream), work(work), failures(failures), with(helpers) {}

  bool NetworkRegionChanged(Vec3 position) const;
  bool TrySeamlessRegionCrossing(Vec3 position);
  bool HoldRegionCrossing(Vec3 position) const;
  // Exchanges the roles of the main region and the neighbour below the position, if that is ready and has ground there.
  bool TryPromoteAdjacentNetworkWorld(Vec3 position);

  bool CanKeepPublishedNetworkWorldVisible(Vec3 position) const;
  bool TryReusePublishedNetworkWorld(Vec3 position);

 private:
  StreamState& stream;
  StreamWork& work;
  const StreamFailures& failures;
  const Helpers with;
};

}  // namespace orvessa
