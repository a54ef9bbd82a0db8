#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "engine/math.h"
#include "runtime/errors.h"
#include "settings/base.h"

namespace orvessa {

// One square of the server's plane. Each map covers exactly one.
struct WorldTile {
  static constexpr int Size = 32768;                // in the server's units
  static constexpr int OriginX = 20, OriginY = 18;  // the tile that begins at the server's (0, 0)

  // RangeError for a position that is not finite or lies far beyond any world.
  static WorldTile At(double serverX, double serverY);
  // Returns the tile of a position in the engine's space; nothing where At would throw.
  static std::optional<WorldTile> Under(Vec3 position);
  // Returns the tile of a job named "world-X-Y".
  static std::optional<WorldTile> OfJob(std::string_view job);

  double MinServerX() const { return double(x - OriginX) * Size; }
  double MinServerY() const { return double(y - OriginY) * Size; }
  // How far a position in the engine's space lies outside, along the server's x and y and in its units.
  glm::dvec2 Gap(Vec3 position) const;
  // The larger component of Gap.
  double WidestGap(Vec3 position) const;
  // Squared straight distance, in metres.
  double RangeSquared(Vec3 position) const;
  // Row by row.
  std::array<WorldTile, 8> Neighbours() const;
  bool Touches(WorldTile other) const { return std::abs(x - other.x) <= 1 && std::abs(y - other.y) <= 1; }

  auto operator<=>(const WorldTile&) const = default;

  int x = 0, y = 0;
};

// The server's x and y of a position in the engine's space.
glm::dvec2 ServerXY(Vec3 position);

// Thrown when no map of the content covers the tile. The message is shown to the player.
class WorldRegionUnavailableError : public InvalidOperationError {
 public:
  WorldRegionUnavailableError(int tileX, int tileY, std::string contentIdentity);

  int tileX, tileY;
  std::string contentIdentity;  // identity of the release without the map; empty for packaged content
};

}  // namespace orvessa
