#pragma once

#include "host/streaming/stream_state.h"

namespace orvessa {

class HostWorld;

// Takes the player to another place without a loading screen: over a border, and by a short teleport.
class RegionCrossing {
 public:
  static constexpr double CrossingHoldUnits = 1200;  // in the server's units

  explicit RegionCrossing(HostWorld& world) : world(world) {}

  bool TrySeamlessRegionCrossing(Vec3 position);
  bool HoldRegionCrossing(Vec3 position) const;
  // The neighbour under the position, if it is ready and has ground there, and the main region change their roles.
  bool TryPromoteAdjacentNetworkWorld(Vec3 position);

  bool CanKeepPublishedNetworkWorldVisible(Vec3 position) const;
  bool TryReusePublishedNetworkWorld(Vec3 position);

 private:
  HostWorld& world;
};

}  // namespace orvessa
