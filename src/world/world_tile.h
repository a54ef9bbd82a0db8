#pragma once

#include <string>

#include "measure/base.h"
#include "runtime/errors.h"

namespace orvessa {

// One square of the server's plane. Each map covers exactly one.
struct WorldTile {
  static constexpr int Size = 32768;  // in the server's units

  // RangeError for a position that is not finite or lies far beyond any world.
  static WorldTile At(double serverX, double serverY);
  bool operator==(const WorldTile&) const = default;

  int x = 0, y = 0;
};

// No map of the content covers this tile. The message is for the player.
class WorldRegionUnavailableError : public InvalidOperationError {
 public:
  WorldRegionUnavailableError(int tileX, int tileY, std::string contentIdentity);

  int tileX, tileY;
  std::string contentIdentity;  // of the release that lacks it; empty for packaged content
};

}  // namespace orvessa
