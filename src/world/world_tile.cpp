/*
 * Converts positions in the engine's space to the server's plane and its square tiles. Points
 * first pass through ServerXY; At and Under then share one range check and one rounding, while the
 * gap methods measure from the same server coordinates to the tile's edges. At throws where Under
 * returns nothing.
 */
#include "world/world_tile.h"

#include <cmath>

#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "runtime/text.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr double FarthestPosition = 10'000'000;

bool InWorld(glm::dvec2 server) {
  // A comparison with NaN is false and infinity exceeds the limit, so neither reaches the
  // conversion to int.
  return std::abs(server.x) <= FarthestPosition && std::abs(server.y) <= FarthestPosition;
}

}  // namespace

glm::dvec2 ServerXY(Vec3 position) { return glm::dvec2(-position.x, position.z) * double(ServerUnitsInMetre); }

WorldTile WorldTile::At(double serverX, double serverY) {
  if (!InWorld({serverX, serverY})) throw RangeError("The position lies outside the world", "serverX");
  // The floor must come before the truncation: -1 unit gives -1 and thus x = 19, where truncation
  // alone would give 0 and x = 20.
  const auto tiles = [](double units) { return TruncateTo<int>(std::floor(units / Size)); };
  return {OriginX + tiles(serverX), OriginY + tiles(serverY)};
}

std::optional<WorldTile> WorldTile::Under(Vec3 position) {
  const glm::dvec2 server = ServerXY(position);
  // Negated so that a NaN height is refused too.
  if (!InWorld(server) || !(std::abs(position.y) <= FarthestPosition)) return {};
  return At(server.x, server.y);
}

std::optional<WorldTile> WorldTile::OfJob(std::string_view job) {
  const std::vector<std::string_view> parts = Split(job, '-');
  if (parts.size() != 3 || parts[0] != "world") return {};
  const std::optional<int> x = ParseInteger<int>(parts[1]), y = ParseInteger<int>(parts[2]);
  if (!x || !y) return {};
  return WorldTile{*x, *y};
}

glm::dvec2 WorldTile::Gap(Vec3 position) const {
  const glm::dvec2 server = ServerXY(position), min(MinServerX(), MinServerY());
  // The clamp finds the nearest point of the square, so a position inside has a gap of 0. With a
  // minimum of 0, a server x of 33768 gives 1000.
  return glm::abs(server - glm::clamp(server, min, min + double(Size)));
}

double WorldTile::WidestGap(Vec3 position) const {
  const glm::dvec2 gap = Gap(position);
  return std::max(gap.x, gap.y);
}

double WorldTile::RangeSquared(Vec3 position) const {
  const glm::dvec2 gap = Gap(position) / double(ServerUnitsInMetre);
  return glm::dot(gap, gap);
}

std::array<WorldTile, 8> WorldTile::Neighbours() const {
  return {
      {{x - 1, y - 1}, {x, y - 1}, {x + 1, y - 1}, {x - 1, y}, {x + 1, y}, {x - 1, y + 1}, {x, y + 1}, {x + 1, y + 1}}};
}

WorldRegionUnavailableError::WorldRegionUnavailableError(int tileX, int tileY, std::string contentIdentity)
    : InvalidOperationError(
          L::F("Область {0}_{1} отсутствует в текущем каталоге карт. Проверьте обновление ресурсов.", tileX, tileY)),
      tileX(tileX),
      tileY(tileY),
      contentIdentity(std::move(contentIdentity)) {}

}  // namespace orvessa
