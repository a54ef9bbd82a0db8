#include "world/world_tile.h"

#include <cmath>

#include "protocol/localization.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr double FarthestPosition = 10'000'000;
constexpr WorldTile TileOfOrigin{20, 18};

}  // namespace

WorldTile WorldTile::At(double serverX, double serverY) {
  if (!(std::abs(serverX) <= FarthestPosition && std::abs(serverY) <= FarthestPosition))
    throw RangeError("The position lies outside the world", "serverX");
  const auto tiles = [](double units) { return TruncateTo<int>(std::floor(units / Size)); };
  return {TileOfOrigin.x + tiles(serverX), TileOfOrigin.y + tiles(serverY)};
}

WorldRegionUnavailableError::WorldRegionUnavailableError(int tileX, int tileY, std::string contentIdentity)
    : InvalidOperationError(
          L::F("Область {0}_{1} отсутствует в текущем каталоге карт. Проверьте обновление ресурсов.", tileX, tileY)),
      tileX(tileX),
      tileY(tileY),
      contentIdentity(std::move(contentIdentity)) {}

}  // namespace orvessa
