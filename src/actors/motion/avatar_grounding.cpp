/*
 * Keeps an avatar's soles on the floor. Prepare and RecalibrateFeet shift the model within its
 * owner, so that the lowest point of the body lies at the owner's origin. Place then moves the
 * owner: it takes a floor from the last answer or a new search, and FallHeight turns a sudden drop
 * into a fall. The last answer saves searches for a short time, while the track remembers the
 * floor of recent steps for bridges.
 */
#include "actors/motion/avatar_grounding.h"

#include <algorithm>
#include <cmath>

#include "engine/render/renderer.h"
#include "measure/perf_flags.h"
#include "measure/performance_scopes.h"
#include "measure/stall_stage_log.h"

namespace orvessa {
namespace {

constexpr float CentredOriginTolerance = 0.1f;  // share of a model's height

constexpr double StandingCacheSeconds = 2, MovingCacheSeconds = 0.12, FarMovingCacheSeconds = 0.5;
constexpr float MovingCacheDistance = 0.5f, FarMovingCacheDistance = 2, MovingCacheHeight = 1;
// Each avatar adds a different share of these, so that a crowd does not search for its floors in the same frame.
constexpr double StandingJitterSeconds = 1, MovingJitterSeconds = 0.05;

constexpr double TrackSeconds = 0.5;
constexpr float TrackDistance = 1, TrackDrop = 0.3f, TrackStepUp = 0.6f, TrackLeastLag = 0.1f, TrackMaxLag = 3;
constexpr float TrackLeastGain = 0.05f;

constexpr float FallSnapDistance = 2;
constexpr double FallMaxStep = 0.1;

float Sideways(Vec3 a, Vec3 b) { return glm::length(Vec2(a.x - b.x, a.z - b.z)); }

// Measures the body's lowest and highest point relative to its parent, so that the owner's
// position in the world does not matter. Without renderers, or with bounds that are not finite,
// there is no range.
std::optional<SoleCache::Range> MeasureRange(const SceneObject& body) {
  const auto scope = GamePerformance::Measure("Actors.Grounding.MeasureSole");
  const auto stall = StallStageLog::Begin("grounding.Prepare", "sync_elapsed");
  std::vector<Renderer*> renderers;
  body.Collect(renderers, Include::ActiveOnly);
  BoundsOfPoints all;
  for (const Renderer* renderer : renderers) {
    if (const auto* skin = dynamic_cast<const SkinnedRenderer*>(renderer)) {
      const auto posing = StallStageLog::Begin("grounding.BakeMesh.prepare", "sync_elapsed");
      all.Add(skin->PosedBounds());
    } else if (dynamic_cast<const MeshRenderer*>(renderer)) {
      all.Add(renderer->WorldBounds());
    }
  }
  const Bounds box = all.Box().Under(body.Parent() ? body.Parent()->WorldToLocal() : Mat4(1));
  if (all.IsEmpty() || !IsFinite(box.Min()) || !IsFinite(box.Max())) return {};
  return SoleCache::Range{box.Min().y, box.Max().y};
}

}  // namespace

std::optional<SoleCache::Range> SoleCache::RangeOf(const SceneObject& body, const SceneObject* original) {
  if (!original) return MeasureRange(body);
  const Vec3 scale = body.LocalScale();
  // Copies of one original share a measurement only at equal scale, as the scale changes the
  // height of the soles.
  const std::tuple key(original->Id(), scale.x, scale.y, scale.z);
  if (const auto found = known.find(key); found != known.end()) {
    GamePerformance::Increment("Actors.Grounding.SoleCacheHits");
    return found->second;
  }
  if (known.size() >= Capacity) known.clear();
  // A failed measurement is stored as well, so it is not repeated for each copy.
  return known[key] = MeasureRange(body);
}

float AvatarGrounding::NpcSole(float low, float high) {
  // A model from -0.9 to 0.9 is centred on its origin, and its sole is at -0.9. One from -0.1 to
  // 1.8 has its middle at 0.85, beyond the tolerance of 0.19, so the sole is taken as 0 and the
  // small part below stays in the ground.
  const bool centred = high > low && std::abs(low + high) / 2 <= (high - low) * CentredOriginTolerance;
  return low >= 0 || centred ? low : 0;
}

void AvatarGrounding::Prepare(SceneObject& body, const SceneObject* original, Origin origin, SoleCache& soles) {
  const auto scope = GamePerformance::Measure("Actors.Grounding.Prepare");
  model = body;
  // Without a range the model stays where it is.
  if (const auto range = soles.RangeOf(body, original))
    Lower(origin == Origin::Ground ? NpcSole(range->low, range->high) : range->low);
}

void AvatarGrounding::RecalibrateFeet(std::span<SkinnedRenderer* const> feet) {
  const auto scope = GamePerformance::Measure("Actors.Grounding.MeasureFeet");
  const auto stall = StallStageLog::Begin("grounding.MeasureFeet", "sync_elapsed");
  float lowest = std::numeric_limits<float>::infinity();
  for (const SkinnedRenderer* foot : feet) {
    if (!foot->mesh) continue;
    const auto posing = StallStageLog::Begin("grounding.BakeMesh.feet", "sync_elapsed");
    lowest = std::min(lowest, foot->PosedBounds().Min().y);
  }
  // The feet are measured where earlier calls of Lower have put them, so only the remaining
  // difference is added. Without a mesh on any foot, `lowest` stays infinite and nothing moves.
  if (model && std::isfinite(lowest)) Lower(lowest - Owner().Position().y);
}

void AvatarGrounding::Lower(float metres) {
  // The sum of all shifts so far. A negative value raises the model: -0.9 lifts it by 0.9.
  soleOffset += metres;
  model->SetLocalPosition(model->LocalPosition() - Vec3(0, metres, 0));
}

void AvatarGrounding::Place(Vec3 logical, double now, Placing how) {
  const auto scope = GamePerformance::Measure(PerformanceScopes::GroundingPlace);
  const ActorGround::Version version = heights.ground.VersionAt(logical);
  std::optional<float> floor = how.cached ? CachedFloor(logical, version, now, how.moving) : std::nullopt;
  if (!floor) floor = FreshFloor(logical, version, now, how);
  // The track is meant for uninterrupted walking, so an avatar that stands still loses it.
  if (!how.moving) track.reset();

  // Without a floor the avatar takes the height of the logical position.
  Vec3 place(logical.x, floor.value_or(logical.y), logical.z);
  place.y = FallHeight(place, now);
  if (!SamePoint(place, Owner().Position())) Owner().SetPosition(place);
}

std::optional<float> AvatarGrounding::CachedFloor(Vec3 logical, ActorGround::Version version, double now,
                                                  bool moving) const {
  if (!answer || answer->version != version) return {};
  if (!moving) {
    // Standing still requires exactly the same position; any difference leads to a new search.
    if (logical != answer->logical || now >= answer->standingUntil) return {};
    GamePerformance::Increment("Actors.StationaryGroundCacheHits");
    return answer->floor;
  }
  const float rise = logical.y - answer->logical.y;
  if (now >= answer->movingUntil || Sideways(logical, answer->logical) > answer->reach ||
      std::abs(rise) > MovingCacheHeight)
    return {};
  GamePerformance::Increment("Actors.MovingGroundCacheHits");
  // The floor is assumed to rise with the logical position: a floor of 10 found at height 10.2
  // becomes 10.3 at height 10.5.
  return answer->floor + rise;
}

std::optional<float> AvatarGrounding::FreshFloor(Vec3 logical, ActorGround::Version version, double now, Placing how) {
  std::optional<float> floor =
      how.far && PerfFlags::sharedGroundCache ? heights.TryGround(logical, version) : heights.ground.TryGround(logical);
  if (const std::optional<float> continued = how.moving ? ContinuedFloor(logical, now, floor) : std::nullopt) {
    GamePerformance::Increment("Actors.Grounding.FloorContinued");
    floor = continued;
  }
  // Both are cleared before the check, so that a failed search leaves no outdated floor behind.
  answer.reset();
  track.reset();
  if (!floor) return {};
  // From 0 to 0.99 by id: an id ending in 42 keeps its standing answer for 2.42 seconds.
  const double jitter = double(Id() % 100) / 100;
  answer = {.logical = logical,
            .floor = *floor,
            .reach = how.far ? FarMovingCacheDistance : MovingCacheDistance,
            .version = version,
            .standingUntil = now + StandingCacheSeconds + jitter * StandingJitterSeconds,
            .movingUntil = now + (how.far ? FarMovingCacheSeconds : MovingCacheSeconds) + jitter * MovingJitterSeconds};
  track = {logical, *floor, now};
  return floor;
}

// Returns the floor of the previous steps. On a bridge the server's straight line may run below the deck, where only
// the river bed is found.
std::optional<float> AvatarGrounding::ContinuedFloor(Vec3 logical, double now, std::optional<float> found) const {
  if (!track || now - track->time > TrackSeconds || Sideways(logical, track->logical) > TrackDistance) return {};
  const float lower = found.value_or(-std::numeric_limits<float>::infinity()), lag = track->floor - logical.y;
  // With a tracked floor of 12, a logical height of 10 and a river bed at 5, the floor found is
  // too low and the lag of 2 is within the limits. The search is repeated from height 12; a deck
  // at 12.1 is accepted, being well above the bed and no more than 0.6 above the track.
  if (lower >= track->floor - TrackDrop || lag <= TrackLeastLag || lag > TrackMaxLag) return {};
  const std::optional<float> upper = heights.ground.TryGround({logical.x, track->floor, logical.z});
  return upper && *upper > lower + TrackLeastGain && *upper - track->floor <= TrackStepUp ? upper : std::nullopt;
}

float AvatarGrounding::FallHeight(Vec3 onFloor, double now) {
  const Vec3 before = Owner().Position();
  const std::optional<double> previous = std::exchange(placedAt, now);
  const float walked = Sideways(onFloor, before);
  // The first placement and long sideways jumps go straight to the floor, since neither is a fall.
  if (!previous || walked > FallSnapDistance) {
    airborne = false;
    return onFloor.y;
  }
  if (!airborne) {
    // A drop that fits the distance walked is a slope or a step and is followed directly; a larger
    // one starts a fall.
    if (before.y - onFloor.y <= walked * FallSlope + FallRiser) return onFloor.y;
    airborne = true;
    fallSpeed = 0;
    GamePerformance::Increment("Actors.Grounding.FallStarted");
  }
  // The limit keeps a long frame from dropping the avatar too far at once.
  const auto seconds = float(std::clamp(now - *previous, 0.0, FallMaxStep));
  fallSpeed = std::min(fallSpeed + FallGravity * seconds, FallTerminalSpeed);
  const float height = before.y - seconds * fallSpeed;
  // Also false when the floor has come up to the avatar, which then lands at once.
  if (height > onFloor.y) return height;
  airborne = false;
  landedAt = now;
  return onFloor.y;
}

}  // namespace orvessa
