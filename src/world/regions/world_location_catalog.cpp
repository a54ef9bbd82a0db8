/*
 * Checks a world location manifest and turns it into a lookup from tile to job id. The constructor
 * tests the header first, then strikes the job of each entry off a set of the prepared jobs. What
 * remains in that set at the end has no tile, which is an error too. Find reads only the finished
 * map.
 */
#include "world/regions/world_location_catalog.h"

#include <set>

#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::size_t MostLocations = 4096;
constexpr int FarthestTile = 4096;

bool HasValidHeader(const WorldLocationManifest& source) {
  return source.schemaVersion == 1 && source.coordinateSystem == WorldLocationCatalog::CoordinateSystem &&
         source.tileSize == WorldTile::Size &&
         source.tileOffset == std::vector{WorldTile::OriginX, WorldTile::OriginY} && !source.locations.empty() &&
         source.locations.size() <= MostLocations;
}

bool IsValid(const WorldLocationEntry& entry) {
  // Both ends count as near. The test comes before the tile's server coordinates are computed, so
  // those start from small numbers.
  const auto near = [](int tile) { return -FarthestTile <= tile && tile <= FarthestTile; };
  if (!near(entry.tileX) || !near(entry.tileY)) return false;
  const WorldTile tile{entry.tileX, entry.tileY};
  const double x = tile.MinServerX(), y = tile.MinServerY();
  // The stated corners must equal the computed ones exactly, without tolerance, and a list with
  // more or fewer than two numbers is unequal as well.
  return !entry.jobId.empty() && IsHash(entry.sourceSha256) && entry.boundsMaxExclusive &&
         ToLower(entry.sourcePackage).ends_with(WorldLocationCatalog::PackageSuffix) &&
         entry.serverMinXY == std::vector{x, y} &&
         entry.serverMaxXY == std::vector{x + WorldTile::Size, y + WorldTile::Size};
}

}  // namespace

WorldLocationCatalog::WorldLocationCatalog(const WorldLocationManifest& source,
                                           const std::vector<std::string>& preparedJobs) {
  Demand(HasValidHeader(source), "World location index header invalid");
  std::set<std::string> unplaced(preparedJobs.begin(), preparedJobs.end());
  Demand(unplaced.size() == preparedJobs.size(), "Duplicate prepared map");
  for (const WorldLocationEntry& entry : source.locations) {
    // erase returns 0 both for a job that was not prepared and for one that an earlier entry has
    // already taken, so either fails here.
    Demand(IsValid(entry) && unplaced.erase(entry.jobId), "World location entry invalid");
    Demand(jobs.emplace(WorldTile{entry.tileX, entry.tileY}, entry.jobId).second, "World tile coordinates conflict");
  }
  Demand(unplaced.empty(), "World index does not cover every prepared map");
}

const std::string& WorldLocationCatalog::Find(WorldTile tile) const {
  // Static, because the caller receives a reference that must outlive the call.
  static const std::string none;
  const auto found = jobs.find(tile);
  return found == jobs.end() ? none : found->second;
}

}  // namespace orvessa
