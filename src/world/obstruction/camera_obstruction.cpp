/*
 * Tests paths and lines of sight against the surfaces of ObstructionScene, going from a chunk's
 * box to a surface's box and then to its proxy. Limit, WalkLimit and Occluded finish within one
 * call. LineOfSight spreads its scan over several calls, with its place kept in the caller's
 * query, and SightBatch reports the counts of such scans. CameraObstructionRecovery smooths a
 * distance such as the one from Limit, shortening at once and lengthening gradually.
 */
#include "world/obstruction/camera_obstruction.h"

#include "engine/render/camera.h"
#include "measure/game_performance.h"
#include "runtime/numbers.h"
#include "world/obstruction/obstruction_scene.h"

namespace orvessa {
namespace {

using User = ObstructionScene::User;

constexpr float SmallestRadius = 0.001f, SmallestNearPlaneRadius = 0.025f, NearPlaneMargin = 0.005f;
constexpr float EndMargin = 0.05f;  // an object this near to the end of a line does not hide it
constexpr float RestartDistance = 0.25f;
constexpr float RecoveryRate = 5;

std::string lastCameraHit;
int conservativeStops = 0;

struct SightCounts {
  std::int64_t visits, boundsReads, boundsRejected, raycasts, buildAttempts, pendingBuild, pendingScan, sharedBounds,
      chunksSkipped;
} sight;
bool sightBatchOpen = false;

// Returns the distance at which a ball on the path first touches the box, if it is within `distance`.
std::optional<float> Reaches(Bounds box, const Ray& path, float radius, float distance) {
  // Growing the box lets a plain ray stand for the ball: a box 3 away is reached at 2.75 by a ball
  // of radius 0.25. At corners the grown box is larger than needed, so this is only a first test.
  box.Grow(radius);
  const std::optional<float> entry = Meets(path, box);
  // An empty optional compares as less than a number, so a miss takes the first branch and is
  // returned empty.
  return entry <= distance ? entry : std::nullopt;
}

// Calls `visit` with each shown surface whose box lies on the path, and the distance at which the ball enters that box.
// `visit` may shorten `distance`, and ends the search by returning true.
template <class F>
bool ForSurfacesOn(const Ray& path, float radius, const float& distance, F visit) {
  for (const ObstructionScene::Chunk& chunk : ObstructionScene::Get().Chunks()) {
    if (!Reaches(chunk.box, path, radius, distance)) continue;
    for (ObstructionSurface& surface : chunk.surfaces) {
      const Bounds* box = surface.Box();
      const std::optional<float> entry = box ? Reaches(*box, path, radius, distance) : std::nullopt;
      if (entry && surface.IsShown() && visit(surface, *entry)) return true;
    }
  }
  return false;
}

bool IsWay(Vec3 anchor, Vec3 direction, float distance) {
  // The direction need not have unit length, but one shorter than 0.001 is refused, as it could
  // not be normalized reliably.
  return distance > 0 && IsFinite(anchor) && IsFinite(direction) && glm::dot(direction, direction) >= 1e-6f;
}

// Returns nothing when the scan should go on with the next surface.
std::optional<WorldLineOfSight> TestSight(ObstructionSurface& surface, const Ray& ray, float reach, bool& unsupported) {
  ++sight.visits;
  // KnowsBox is asked before Box, so the counts tell boxes that were already known from those read
  // for this scan.
  ++(surface.KnowsBox() ? sight.sharedBounds : sight.boundsReads);
  const Bounds* box = surface.Box();
  if (!box || !Reaches(*box, ray, 0, reach)) {
    ++sight.boundsRejected;
    return std::nullopt;
  }
  if (!surface.IsShown()) return std::nullopt;
  if (!surface.CanHaveProxy()) {
    // The scan goes on, because a later surface may still block the line. The flag is kept in the
    // query and survives a pending step; it turns a final Clear into Unavailable.
    unsupported = true;
    return std::nullopt;
  }
  const bool had = surface.HasProxy();
  sight.buildAttempts += ObstructionScene::Get().Use(surface, User::Sight) && !had;
  if (!surface.ProxyIsReady()) {
    ++sight.pendingBuild;
    // The cursor has not moved yet, so the next step comes back to this same surface.
    return WorldLineOfSight::Pending;
  }
  ++sight.raycasts;
  return surface.Sweep(ray, 0, reach) ? std::optional(WorldLineOfSight::Blocked) : std::nullopt;
}

WorldLineOfSight Scan(WorldLineOfSightQuery& query) {
  // For points 10 apart, 9.95 is tested. Points within the margin of each other count as clear
  // without a scan.
  const float reach = glm::distance(query.origin, query.target) - EndMargin;
  if (reach <= 0) return WorldLineOfSight::Clear;
  const Ray ray{query.origin, Unit(query.target - query.origin)};
  const std::span<ObstructionScene::Chunk> chunks = ObstructionScene::Get().Chunks();
  for (int tests = 0; query.nextChunk < chunks.size(); ++tests) {
    // Skipped chunks count as tests too, so a step stays bounded even when the line misses nearly
    // everything.
    if (tests == CameraObstruction::MaximumSightSurfaceTestsPerStep) {
      ++sight.pendingScan;
      return WorldLineOfSight::Pending;
    }
    const ObstructionScene::Chunk& chunk = chunks[query.nextChunk];
    // Tested at a chunk's first surface; a scan that resumes further inside the chunk goes
    // straight on.
    if (query.nextSurface == 0 && !Reaches(chunk.box, ray, 0, reach)) {
      ++sight.chunksSkipped;
      ++query.nextChunk;
      continue;
    }
    if (const auto verdict = TestSight(chunk.surfaces[query.nextSurface], ray, reach, query.unsupported))
      return *verdict;
    // In a chunk of three surfaces the index runs 0, 1, 2 and back to 0, and that return moves the
    // cursor to the next chunk.
    query.nextSurface = (query.nextSurface + 1) % chunk.surfaces.size();
    query.nextChunk += query.nextSurface == 0;
  }
  return query.unsupported ? WorldLineOfSight::Unavailable : WorldLineOfSight::Clear;
}

}  // namespace

float CameraObstruction::Limit(Vec3 anchor, Vec3 direction, float safe, float radius) {
  lastCameraHit.clear();
  if (!IsWay(anchor, direction, safe)) return safe;
  const Ray path{anchor, Unit(direction)};
  radius = std::max(radius, SmallestRadius);
  const ObstructionSurface* nearest = nullptr;
  const bool inside = ForSurfacesOn(path, radius, safe, [&](ObstructionSurface& surface, float entry) {
    if (!surface.CanHaveProxy()) {
      ++conservativeStops;
      // Without a proxy the exact shape is unknown, so the camera stops before the box. The clamp
      // keeps the limit from growing or going below zero.
      safe = Clamp(entry - Clearance, 0, safe);
      return false;
    }
    ObstructionScene::Get().Use(surface, User::Camera);
    // The comparison is true whenever it is reached: it records the surface and ends the search,
    // and Limit then returns 0.
    if (surface.Touches(anchor, radius)) return (nearest = &surface) != nullptr;
    if (const std::optional<Contact> hit = surface.Sweep(path, radius, safe)) {
      nearest = &surface;
      // ForSurfacesOn holds `safe` by reference, so this hit also rules out later surfaces that
      // lie behind it.
      safe = Clamp(hit->distance - Clearance, 0, safe);
    }
    return false;
  });
  if (nearest) lastCameraHit.append(inside ? "inside " : "").append(nearest->MeshName());
  return inside ? 0 : safe;
}

CameraObstruction::Stop CameraObstruction::WalkLimit(Vec3 anchor, Vec3 direction, float distance, float radius) {
  Stop stop{distance};
  if (!IsWay(anchor, direction, distance)) return stop;
  const Ray path{anchor, Unit(direction)};
  ForSurfacesOn(path, radius, stop.distance, [&](ObstructionSurface& surface, float) {
    if (surface.PassThrough()) return false;
    ObstructionScene::Get().Use(surface, User::Camera);
    // A ball that already touches a wall cannot be swept: a ray from its centre tells whether the path leads into that
    // wall.
    const float spared = surface.Touches(anchor, radius) ? radius + Clearance : 0;
    const std::optional<Contact> hit = surface.Sweep(path, spared > 0 ? 0 : radius, stop.distance + spared);
    const float free = hit ? std::max(0.f, hit->distance - std::max(spared, Clearance)) : stop.distance;
    if (free < stop.distance) stop = {free, Unit(hit->normal)};
    return false;
  });
  return stop;
}

float CameraObstruction::NearPlaneRadius(const Camera& camera) {
  const float near = std::max(camera.nearPlane, SmallestRadius);
  // This is the distance from the camera to a corner of its near plane: a near distance of 0.3
  // with half sizes 0.2 and 0.1 gives about 0.374, plus the margin. A ball of this radius encloses
  // the whole near plane.
  return std::max(glm::length(Vec3(camera.HalfSizeAt(near), near)) + NearPlaneMargin, SmallestNearPlaneRadius);
}

const std::string& CameraObstruction::LastCameraHit() { return lastCameraHit; }

int CameraObstruction::ConservativeStops() { return conservativeStops; }

bool CameraObstruction::Occluded(const Ray& ray, float distance, float characterHeight) {
  const float reach = distance - EndMargin;
  if (!IsWay(ray.origin, ray.direction, reach)) return false;
  return ForSurfacesOn(ray, 0, reach, [&](ObstructionSurface& surface, float) {
    // A surface without a proxy does not hide anything here, whereas Limit stops before it. A
    // height of 0 or less turns the obstacle filter off.
    if (!surface.CanHaveProxy() || (characterHeight > 0 && !surface.TargetObstacle(characterHeight))) return false;
    ObstructionScene::Get().Use(surface, User::Sight);
    return surface.Sweep(ray, 0, reach).has_value();
  });
}

WorldLineOfSight CameraObstruction::LineOfSight(Vec3 origin, Vec3 target, WorldLineOfSightQuery& query) {
  WorldLineOfSight verdict = WorldLineOfSight::Unavailable;
  if (IsFinite(origin) && IsFinite(target)) {
    const int revision = ObstructionScene::Get().Revision();
    const float moved = std::max(glm::distance(origin, query.origin), glm::distance(target, query.target));
    // A new revision can make the stored cursor meaningless. Movements of up to 0.25 keep the old
    // line, so that a scan can finish while its ends move; the verdict then belongs to the points
    // at its start.
    if (!query.started || query.revision != revision || moved > RestartDistance)
      query = {.revision = revision, .origin = origin, .target = target, .started = true};
    verdict = Scan(query);
  }
  // A final verdict ends the query, so the next call scans afresh. A pending one keeps its place.
  if (verdict != WorldLineOfSight::Pending) query.Reset();
  return verdict;
}

CameraObstruction::SightBatch::SightBatch() : frame(MainThread::Frame()) {
  // When this throws, the flag still belongs to the batch already open, which clears it later; the
  // destructor of the failed one does not run.
  if (std::exchange(sightBatchOpen, true)) throw InvalidOperationError("Line-of-sight batches cannot overlap.");
  sight = {};
}

CameraObstruction::SightBatch::~SightBatch() {
  sightBatchOpen = false;
  // A batch that outlived its frame drops its counts, which would otherwise be added to a later
  // frame.
  if (frame != MainThread::Frame()) return;
  GamePerformance::Increment("World.SightBatches");
  GamePerformance::Increment("World.SightSurfaceVisits", sight.visits);
  GamePerformance::Increment("World.SightSurfaceSnapshots", sight.boundsReads + sight.sharedBounds);
  GamePerformance::Increment("World.SightBoundsReads", sight.boundsReads);
  GamePerformance::Increment("World.SightBoundsRejected", sight.boundsRejected);
  GamePerformance::Increment("World.SightProxyRaycasts", sight.raycasts);
  GamePerformance::Increment("World.SightProxyBuildAttempts", sight.buildAttempts);
  GamePerformance::Increment("World.SightPendingBuild", sight.pendingBuild);
  GamePerformance::Increment("World.SightPendingScan", sight.pendingScan);
  GamePerformance::Increment("World.SightSharedBounds", sight.sharedBounds);
  GamePerformance::Increment("World.SightChunksSkipped", sight.chunksSkipped);
}

float CameraObstructionRecovery::Step(float safeDistance, float deltaTime) {
  if (!current || safeDistance <= *current) return *(current = safeDistance);
  // The share of the gap closed depends on time, not on the frame rate: 0.1 s closes 1 -
  // exp(-0.5), about 39%, so 2 moves to about 2.79 on the way to 4. Two steps of 0.05 s give the
  // same.
  return *current += (1 - std::exp(-RecoveryRate * std::max(deltaTime, 0.f))) * (safeDistance - *current);
}

}  // namespace orvessa
