/*
 * Answers where the ground is at a position or along a ray, using only surfaces of the region
 * responsible for that place. RegionAt picks the region, and the cached floor search in
 * OwnedGround supplies the height. Where a region's chunks are present but have no floor,
 * StepGround can answer with the height that was asked for, so a real gap is told apart from
 * ground that is still loading. The remaining functions describe this state as text.
 */
#include "host/interest/streamed_ground.h"

#include <algorithm>

#include "host/interest/stream_floor.h"
#include "measure/performance_scopes.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr double ColumnLogInterval = 5;

std::string ServerPlace(Vec3 position) {
  const WorldPosition place = ToServer(position);
  return Concat(place.x, '/', place.y, '/', place.z);
}

// The height goes in as the engine's y and comes out as the server's z.
std::string ServerHeight(std::optional<float> height) { return height ? Concat(ToServer({0, *height, 0}).z) : "none"; }

}  // namespace

bool StreamedGround::Answers() const { return !stream.host.streamingPaused && !failures.HasFailed(); }

const LoadedRegion* StreamedGround::RegionAt(Vec3 position) const {
  // The main region is returned for its own tile even while streaming is paused or has failed.
  // Other regions are used only while Answers() holds.
  if (!stream.host.networkWorld || index.SameNetworkTile(position)) return stream.main.get();
  return Answers() ? index.Serving(position) : nullptr;
}

std::optional<float> StreamedGround::TryOwnedNetworkGround(const LoadedRegion& region, Vec3 position) {
  return region.root ? owned.Floor(*region.root, position) : std::nullopt;
}

std::optional<float> StreamedGround::StepGround(const LoadedRegion& region, Vec3 position) {
  if (const std::optional<float> floor = TryOwnedNetworkGround(region, position)) return floor;
  // An empty result means that the ground is not known yet. A settled column without a floor
  // returns the height of the position itself.
  return IsFloorlessColumn(region, position) ? std::optional(position.y) : std::nullopt;
}

std::optional<float> StreamedGround::TryGround(Vec3 position) {
  const LoadedRegion* region = RegionAt(position);
  if (!region) return {};
  // The main region gets no substitute height here, so a gap in it stays an empty result.
  // TryPreparedNetworkGround does allow the substitute for it.
  return region == stream.main.get() ? TryOwnedNetworkGround(*region, position) : StepGround(*region, position);
}

std::optional<Vec3> StreamedGround::NetworkGroundReady(Vec3 position) {
  return stream.host.networkWorldPreparing ? std::nullopt : TryPreparedNetworkGround(position);
}

std::optional<Vec3> StreamedGround::TryPreparedNetworkGround(Vec3 position) {
  // During loading, a pause or a failure no region is chosen, and the result is empty without any
  // floor search.
  const LoadedRegion* region =
      stream.Streams() && !stream.host.regionLoading && Answers() ? RegionAt(position) : nullptr;
  const std::optional<float> floor = region ? StepGround(*region, position) : std::nullopt;
  if (!floor) return {};
  return Vec3(position.x, *floor, position.z);
}

std::optional<Vec3> StreamedGround::TryWorldPoint(const Ray& ray, float maximum) const {
  const auto scope = GamePerformance::Measure(PerformanceScopes::SurfaceQuery);
  GamePerformance::Increment("world.surface_queries");
  // The negated comparison also rejects a NaN maximum, which `maximum < 0` would let through.
  if (!IsFinite(ray.origin) || !IsFinite(ray.direction) || !(maximum >= 0)) return {};
  std::optional<Vec3> nearest;
  for (WorldSurfaceChunk* chunk : WorldSurfaceChunk::Active()) {
    const std::optional<Hit> hit = chunk->Raycast(ray, maximum);
    // Surfaces that extend beyond their region's border are ignored.
    const LoadedRegion* region = hit ? RegionAt(hit->point) : nullptr;
    if (!region || !region->root || !chunk->Owner().IsUnder(*region->root)) continue;
    // Each accepted hit shortens the ray for the chunks that follow, so the last one accepted is
    // the nearest. A rejected hit must not shorten it, or it could hide a valid surface behind it.
    nearest = hit->point;
    maximum = hit->distance;
  }
  return nearest;
}

// ---- Columns without a floor

// Returns the chunks that may contain a floor below the position. When no chunk is near its height, one resident chunk
// of the column is enough.
StreamedGround::Column StreamedGround::NetworkColumn(const LoadedRegion& region, Vec3 position) {
  if (!region.streamer || !WorldTile::Under(position)) return {};
  ChunkIds ids = region.catalog->Around(position, StreamFloor::StandingMargin);
  const bool around = !ids.empty();
  if (!around) ids = region.catalog->Column(position);
  const int resident =
      int(std::ranges::count_if(ids, [&](const std::string& id) { return region.streamer->IsResident(id); }));
  // With 4 of 5 chunks resident, the column is unsettled if they are near the position's height,
  // but settled if they come from the whole column. No chunks at all in the column leaves it
  // unsettled.
  return {around ? resident == std::ssize(ids) : resident > 0, resident, int(ids.size())};
}

bool StreamedGround::IsFloorlessColumn(const LoadedRegion& region, Vec3 position) {
  // A region with a pack counts as settled without a look at its chunks, so the log line below has
  // no chunk counts for it.
  const Column column = region.pack ? Column{.settled = true} : NetworkColumn(region, position);
  if (!column.settled || !region.root) return false;
  // Counts every answer, while the log is written at most once in 5 seconds. The logged number is
  // therefore a running total.
  ++floorlessColumnAnswers;
  if (stream.Now() - columnLogAt >= ColumnLogInterval) {
    columnLogAt = stream.Now();
    LogInfo("[OVGround] floorless column server=", ServerPlace(position), " chunks=", column.resident, '/',
            column.required, " pack=", bool(region.pack),
            " surfaceBelow=", ServerHeight(OwnedGround::Column(*region.root, position)),
            " answers=", floorlessColumnAnswers);
  }
  return true;
}

// ---- Descriptions

std::string StreamedGround::DescribeNetworkGround(Vec3 position) {
  if (!IsFinite(position)) return "position=non-finite";
  const LoadedRegion* main = stream.main.get();
  const std::string primary = main ? main->job : "";
  std::string job = index.NetworkPointJob(position);
  if (job.empty()) job = main ? primary : "-";
  // Chunk counts are gathered only if the position belongs to the main region's job. For other
  // jobs the column stays empty, although `exact` may still find a floor.
  const Column column = main && job == primary ? NetworkColumn(*main, position) : Column{};
  const std::optional<float> below = main && main->root ? OwnedGround::Column(*main->root, position) : std::nullopt;
  const HostState& host = stream.host;
  // TryGround runs the real query, so describing a place in a neighbouring region can itself count
  // and log a floorless column.
  return Concat("server=", ServerPlace(position), " job=", job, " primary=", primary,
                " exact=", ServerHeight(TryGround(position)), " columnBelow=", ServerHeight(below),
                " chunks=", column.resident, '/', column.required, " settled=", column.settled,
                " loading=", host.regionLoading, " preparing=", host.networkWorldPreparing,
                " paused=", host.streamingPaused, " failed=", failures.HasFailed(),
                " pending=", work.NetworkStreamPending());
}

std::optional<std::string> StreamedGround::TryDescribeUnavailableNetworkCoverage(Vec3 position) const {
  const std::optional<WorldTile> tile = WorldTile::Under(position);
  if (!tile || !stream.Streams() || !stream.main->planner || stream.Opening() || stream.host.streamingPaused) return {};
  // A place that belongs to a job gets no message, even if its chunks are not loaded yet. The text
  // is meant only for tiles that no job covers.
  if (!stream.host.content.worldLocations || !index.NetworkPointJob(position).empty()) return {};
  return L::F("Область {0}_{1} ещё не подготовлена в этом выпуске. Можно вернуться на загруженную территорию.", tile->x,
              tile->y);
}

}  // namespace orvessa
