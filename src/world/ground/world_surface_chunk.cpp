/*
 * Holds a chunk's ground triangles and answers height and ray queries on them. BuildPrepared
 * stores the parts and registers the chunk with the process-wide GroundIndex, to which the static
 * lookups forward. Collision bodies are made on demand: queries go through FollowAnchor, which
 * rebuilds the bodies and the world box when the anchor's pose has changed. Release withdraws the
 * chunk from the index and empties it, after which its queries find nothing.
 */
#include "world/ground/world_surface_chunk.h"

#include <cmath>

#include "engine/render/mesh_data.h"
#include "engine/scene/scene_object.h"
#include "measure/game_performance.h"
#include "measure/stall_stage_log.h"
#include "world/ground/ground_index.h"

namespace orvessa {

WorldSurfaceChunk* WorldSurfaceChunk::BuildPrepared(SceneObject& anchor, std::span<const GroundPart> parts) {
  if (parts.empty()) return nullptr;
  auto& chunk = anchor.Add<WorldSurfaceChunk>();
  chunk.parts.assign(parts.begin(), parts.end());
  GroundIndex::Get().Add(chunk);
  GamePerformance::Increment("world.ground_parts_published", std::ssize(parts));
  return &chunk;
}

void WorldSurfaceChunk::Release() {
  // Having no parts also means already released, so OnDestroy after an explicit Release does
  // nothing.
  if (parts.empty()) return;
  const auto scope = GamePerformance::Measure("World.ReleaseGroundSurface");
  GamePerformance::Increment("world.ground_parts_released", std::ssize(parts));
  GroundIndex::Get().Remove(*this);
  bodies.clear();
  parts = {};
}

// A disabled chunk stays registered; only what was remembered about its cells becomes stale, and
// Revision is for added and removed chunks.
void WorldSurfaceChunk::OnEnable() { GroundIndex::Get().Touch(*this); }
void WorldSurfaceChunk::OnDisable() { GroundIndex::Get().Touch(*this); }

WorldSurfaceChunk::List WorldSurfaceChunk::Active() { return GroundIndex::Get().active; }
std::uint32_t WorldSurfaceChunk::Revision() { return GroundIndex::Get().revision; }
GroundCellStamp WorldSurfaceChunk::GroundStamp(Vec3 position) { return GroundIndex::Get().Stamp(position); }

WorldSurfaceChunk::List WorldSurfaceChunk::GroundCandidates(Vec3 position, bool groundWindow) {
  return GroundIndex::Get().Candidates(position, 0, groundWindow);
}

std::optional<WorldSurfaceChunk::List> WorldSurfaceChunk::GroundCandidatesNear(Vec3 position, float radius) {
  const auto inOneCell = [&](float at) {
    // Finiteness is tested first so that GroundCell gets no NaN or infinite centre.
    return std::isfinite(at) && GroundIndex::GroundCell(at - radius) == GroundIndex::GroundCell(at + radius);
  };
  if (!inOneCell(position.x) || !inOneCell(position.z)) return {};
  return GroundIndex::Get().Candidates(position, radius, true);
}

void WorldSurfaceChunk::FlushPerformanceCounters() {
  const GroundIndex::Queries counted = std::exchange(GroundIndex::Get().queries, {});
  // Within this class the other three counters grow only along with these two, so nothing is lost
  // by leaving here.
  if (counted.raycasts == 0 && counted.worldBoundsChecks == 0) return;
  GamePerformance::Increment("world.ground_raycast_calls", counted.raycasts);
  GamePerformance::Increment("world.ground_bounds_rejected", counted.boundsRejected);
  GamePerformance::Increment("world.ground_native_raycasts", counted.partRaycasts);
  GamePerformance::Increment("world.ground_world_bounds_checks", counted.worldBoundsChecks);
  GamePerformance::Increment("world.ground_world_bounds_rejected", counted.worldBoundsRejected);
}

// With an unusable pose of the anchor there are no bodies, and queries find nothing.
const WorldGroundBounds& WorldSurfaceChunk::FollowAnchor() {
  // Stores the current revision and compares the one it replaces. With 7 stored and the pose at 8,
  // 8 is stored and the work is done; the next call finds 8 and returns the box at once.
  if (std::exchange(poseRevision, Owner().PoseRevision()) == Owner().PoseRevision()) return worldBounds;
  const auto scope = GamePerformance::Measure("World.GroundColliderPublish");
  const auto stall = StallStageLog::Begin("surface.meshColliderPublish", "sync_elapsed");
  const Mat4& place = Owner().LocalToWorld();
  BoundsOfPoints local;
  for (const GroundPart& part : parts) {
    if (part->TriangleCount() > 0) local.Add(part->Extent());
  }
  worldBounds = local.IsEmpty() ? WorldGroundBounds{} : WorldGroundBounds::Build(local.Box(), place);
  // Bodies are built with a fixed placement, so a changed pose needs new ones.
  bodies.clear();
  for (const GroundPart& part : parts) {
    if (worldBounds.usable && part->TriangleCount() > 0) bodies.emplace_back(GroundIndex::Get().bodies, part, place, 0);
  }
  return worldBounds;
}

// Only this variant counts its checks; MayGroundIntersectNear leaves the counters alone.
bool WorldSurfaceChunk::MayGroundIntersect(Vec3 position) {
  const bool may = MayGroundIntersectNear(position, 0);
  GroundIndex::Queries& queries = GroundIndex::Get().queries;
  ++queries.worldBoundsChecks;
  queries.worldBoundsRejected += !may;
  return may;
}

bool WorldSurfaceChunk::MayGroundIntersectNear(Vec3 position, float radius) {
  return !parts.empty() && FollowAnchor().MayContainNear(position, radius);
}

std::optional<Hit> WorldSurfaceChunk::Raycast(const Ray& given, float maximum) {
  GroundIndex::Queries& queries = GroundIndex::Get().queries;
  ++queries.raycasts;
  // With a direction of length one, the maximum and the hit distances are in world units.
  const Ray ray{given.origin, Unit(given.direction)};
  if (parts.empty() || !Owner().IsActiveInScene() || !IsSoundQuery(ray, 0, maximum)) return {};
  const WorldGroundBounds& bounds = FollowAnchor();
  // A ray that misses the box counts as infinitely far away, so one comparison covers both a miss
  // and a box beyond the range.
  if (Meets(ray, Bounds::Between(bounds.min, bounds.max)).value_or(INFINITY) > maximum) {
    ++queries.boundsRejected;
    return {};
  }

  const auto scope = GamePerformance::Measure("World.GroundNarrowPhase");
  std::optional<Hit> nearest;
  for (const CollisionBody& body : bodies) {
    // Each hit shortens the range for the bodies that follow, so a later one can't replace it with
    // something farther away.
    if (const std::optional<Hit> hit = body.Cast(ray, nearest ? nearest->distance : maximum)) nearest = hit;
  }
  queries.partRaycasts += std::ssize(bodies);
  return nearest;
}

std::optional<Hit> WorldSurfaceChunk::GroundRaycast(Vec3 position) {
  constexpr float BelowHit = 0.001f;
  const float bottom = position.y - GroundBelow;
  const auto offset = [&](const Hit& hit) { return std::abs(hit.point.y - position.y); };
  std::optional<Hit> best;
  // Casts down repeatedly, restarting just below each surface. For a position at height 0 with
  // surfaces at 0.5 and -0.3, the first ray starts at 0.6 and hits 0.5, the second starts at 0.499
  // and hits -0.3, which is nearer and is returned.
  for (float top = position.y + GroundAbove; top > bottom;) {
    const std::optional<Hit> hit = Raycast({{position.x, top, position.z}, {0, -1, 0}}, top - bottom);
    if (!hit) break;
    if (!best || offset(*hit) < offset(*best)) best = hit;
    // Surfaces below the first one at or under the position can only be farther off. The second
    // test ends the loop when the start would not move down, which would otherwise repeat forever.
    if (hit->point.y <= position.y || hit->point.y - BelowHit >= top) break;
    top = hit->point.y - BelowHit;
  }
  return best;
}

std::size_t WorldSurfaceChunk::TriangleCount() const {
  std::size_t count = 0;
  for (const GroundPart& part : parts) count += part->TriangleCount();
  return count;
}

}  // namespace orvessa
