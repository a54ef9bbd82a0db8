/*
 * Turns the player's movement, view and memory situation into a set of wanted chunks, and decides
 * how urgently and how sharply each is loaded. For the main region a circle is selected, hidden
 * chunks are removed, absent ones are counted, and a limited part is staged for loading. The
 * counts go to the shared backlog and LoadingSituation, where they steer the size of a pass and
 * the texture detail. ObserveSelection feeds back the fitted radius and the chunk costs for later
 * decisions. Direction and memory pressure are stored with an end time and expire by comparison
 * with the clock.
 */
#include "host/interest/stream_interest.h"

#include "engine/device/device.h"
#include "engine/render/texture_allocation.h"
#include "host/streamed_world.h"
#include "import/pacing/world_import_budget.h"
#include "import/pacing/world_load_priority.h"
#include "measure/game_performance.h"
#include "measure/load_profiler.h"
#include "settings/graphics/game_graphics_settings.h"
#include "settings/power/thermal_governor.h"
#include "world/regions/world_streaming_rank.h"
#include "world/streaming/region_planner.h"

namespace orvessa {
namespace {

using Rank = WorldStreamingRank;

constexpr double ShortestSample = 1, DirectionSeconds = 2;
constexpr float StraightOn = 0.7f;  // a cosine below this means that the player has turned
constexpr double PressedNearRadius = 24, PressedForwardDistance = 32;
constexpr ResidencyLimits PressedLimits{24, 64 * Mebibyte};
constexpr double MemoryPressureSeconds = 30;
constexpr double BeyondFog = 48, CircleHysteresis = 32;
constexpr int FarChunkSkip = 2, HeavyChunkSkip = 1;

}  // namespace

// ---- Movement

bool StreamInterest::ObserveNetworkStreamingMovement(Vec3 position) {
  // The first sample only sets the reference point, since one position shows no direction.
  if (!lastSample) {
    lastSample = position;
    return false;
  }
  const Vec2 step(position.x - lastSample->x, position.z - lastSample->z);
  const float length = glm::length(step);
  // The reference point stays where it is after a short step, so slow movement adds up. With 0.4 m
  // per call, the third call measures 1.2 m and is accepted.
  if (length < ShortestSample) return false;
  if (length > StreamedWorld::MaximumCoverageStep) {
    directionUntil = 0;  // a jump does not show a direction
  } else {
    // Must run before the direction is replaced, because it compares the old one with the new
    // step. An expired direction reads as zero, its product is 0, and so setting off after a rest
    // also counts as a turn.
    if (glm::dot(NetworkStreamingDirection(), step / length) < StraightOn) work.ChooseAtOnce();
    direction = step / length;
    directionUntil = stream.Now() + DirectionSeconds;
  }
  lastSample = position;
  return true;
}

void StreamInterest::ResetNetworkStreamingMovement() {
  lastSample.reset();
  directionUntil = 0;
}

Vec2 StreamInterest::NetworkStreamingDirection() const { return stream.Now() < directionUntil ? direction : Vec2(0); }

// ---- Radii and limits

const MemoryTier& StreamInterest::Tier() const { return MemoryTier::For(stream.engine.device.facts.memoryMb); }

// A further warning restarts the 30 seconds and does not add to them.
void StreamInterest::ObserveMemoryPressure() { memoryPressureUntil = stream.Now() + MemoryPressureSeconds; }

bool StreamInterest::UnderMemoryPressure() const { return stream.Now() < memoryPressureUntil; }

double StreamInterest::NetworkNearRadius() const {
  return UnderMemoryPressure() ? PressedNearRadius : std::min(MobileWorldPolicy::Near, Tier().nearRadius);
}

double StreamInterest::NetworkForwardDistance() const {
  return UnderMemoryPressure() ? PressedForwardDistance : MobileWorldPolicy::Ahead;
}

// Textures that must be unpacked take about ten bytes in memory for each byte in the file. The terrain then gets the
// bytes of a device with half the memory, at most a quarter of it, but the same number of chunks.
ResidencyLimits StreamInterest::NetworkViewLimits() const {
  if (UnderMemoryPressure()) return PressedLimits;
  ResidencyLimits limits = Tier().limits;
  if (IsUnpacked(TextureFormat::Astc6x6))
    limits.fileBytes = MemoryTier::For(stream.engine.device.facts.memoryMb / 2).limits.fileBytes;
  return limits;
}

double StreamInterest::NetworkViewRadius() const {
  const double chosen = GameGraphicsSettings::StreamingViewRadius();
  const double radius = chosen > 0 ? chosen : std::min(MobileWorldPolicy::Visible, Tier().viewRadius);
  const double fog = stream.farClip;
  // Chunks well behind the fog need not be loaded. With a near radius of 80, fog at 100 limits the
  // view to 148, but fog at 10 limits it to 80 and not to 58. A smaller chosen radius still wins.
  return fog > 0 ? std::min(radius, std::max(NetworkNearRadius(), fog + BeyondFog)) : radius;
}

// ---- The view

void StreamInterest::ObserveView(Vec3 forward, const RegionFrustum& planes) {
  viewSector = MobileWorldPolicy::ObserveView(viewSector, forward.x, forward.z);
  // The place is stored with the planes, so that NetworkViewPlanes can reject them for a center
  // more than 32 m away.
  if (stream.host.networkWorld && stream.position) takenView = {planes, *stream.position};
}

void StreamInterest::ForgetView() {
  takenView.reset();
  visibility.Forget();
  // An infinite radius means that no chunk is left out of the count as too far for the budget
  // until the next selection reports a real one.
  ObserveSelection(std::numeric_limits<double>::infinity(), {});
  ObserveMissing(0, 0, 0);
}

RegionView StreamInterest::NetworkViewPlanes(Vec3 center) const {
  if (!takenView || glm::distance(takenView->at, center) > ViewPlanesReach) return {};
  return takenView->planes;
}

ChunkIds StreamInterest::SelectNetworkView(const LoadedRegion& region, const RegionView& view, Vec3 center,
                                           const ChunkIds& retained) const {
  const auto scope = GamePerformance::Measure("World.SelectView");
  const double radius = NetworkViewRadius();
  return region.catalog->SelectCircular({.center = center,
                                         .radius = radius,
                                         .nearRadius = std::min(NetworkNearRadius(), radius),
                                         .hysteresis = CircleHysteresis,
                                         .view = view,
                                         .viewSector = viewSector},
                                        retained);
}

ChunkIds StreamInterest::StageNetworkView(const LoadedRegion& region, const ChunkIds& required, const RegionView& view,
                                          Vec3 center) const {
  const ChunkIds resident = region.streamer->Resident();
  return RegionPlanner::ProgressiveCandidates(required, SelectNetworkView(region, view, center, resident), resident,
                                              RegionPlanner::OptionalImportsPerPass);
}

StreamInterest::Candidates StreamInterest::MainNetworkViewCandidates(const ChunkIds& required,
                                                                     const RegionFrustum& view) {
  const LoadedRegion& main = *stream.main;
  const ChunkIds resident = main.streamer->Resident();
  Candidates candidates{SelectNetworkView(main, view, *stream.position, resident), {}};
  // Hidden chunks are never loaded, and would block places in every pass.
  std::erase_if(candidates.circle, [&](const std::string& id) {
    const double distance = std::sqrt(Rank::DistanceSquared(main.catalog->Chunk(id), *stream.position));
    return !main.streamer->IsResident(id) && visibility.HiddenByVisibility(main, id, distance);
  });
  // Must come before the next statement, because HasBacklog reads the count that is stored here.
  // Hidden chunks are already gone, so they cannot create a backlog.
  CountMissing(candidates.circle, view);
  // Under memory pressure a backlog does not enlarge the pass.
  const int fresh = HasBacklog() && !UnderMemoryPressure() ? RegionPlanner::BacklogImportsPerPass
                                                           : RegionPlanner::OptionalImportsPerPass;
  candidates.nearby = RegionPlanner::ProgressiveCandidates(required, candidates.circle, resident, fresh);
  return candidates;
}

// Includes the resident chunks, because a pass loads only a few, and more passes must follow as long as the last one
// loaded any. Includes the limits, because chunks that did not fit are wanted again once memory is available.
LoadedRegion::ViewInterest StreamInterest::AdjacentViewInterest(const LoadedRegion& region, Vec3 center) const {
  // No chunks are passed as retained, so the first digest does not change merely because chunks
  // were loaded. That change shows in the second digest alone.
  return {IdDigest(SelectNetworkView(region, {}, center, {})), IdDigest(region.streamer->Resident()),
          NetworkViewLimits()};
}

bool StreamInterest::HasBacklog() const {
  return stream.host.backlog.missingCircleChunks >= RegionPlanner::BacklogThreshold;
}

// Ignores missing chunks that do not fit the budget.
void StreamInterest::CountMissing(const ChunkIds& circle, const RegionFrustum& view) {
  const LoadedRegion& main = *stream.main;
  const double near = NetworkNearRadius();
  int inCircle = 0, inView = 0;
  for (const std::string& id : circle) {
    if (main.streamer->IsResident(id)) continue;
    const RegionStreamChunk& chunk = main.catalog->Chunk(id);
    const double distance = std::sqrt(Rank::DistanceSquared(chunk, *stream.position));
    if (distance > fitDistance) continue;
    ++inCircle;
    // Only a visible chunk within the near radius counts as a hole in the view. One farther out
    // counts for the circle alone.
    inView += distance <= near && Rank::Visible(chunk, view);
  }
  ObserveMissing(int(circle.size()), inCircle, inView);
}

void StreamInterest::ObserveMissing(int wanted, int missingInCircle, int missingInView) {
  circleWanted = wanted;
  stream.host.backlog.missingCircleChunks = missingInCircle;
  stream.host.backlog.missingViewChunks = missingInView;
  GamePerformance::Counter("world.circle_missing_chunks", missingInCircle);
  GamePerformance::Counter("world.view_missing_chunks", missingInView);

  // The peak doubles as the memory of whether holes were open, so it is updated only after both
  // marks have been decided. For the counts 3, 5, 2, 0 the profiler gets view_holes with 3 and
  // later view_complete with 5.
  const bool holes = missingInView > 0;
  if (holes && viewMissingPeak == 0) LoadProfiler::Mark("world.view_holes", Concat(missingInView));
  if (!holes && viewMissingPeak > 0) LoadProfiler::Mark("world.view_complete", Concat(viewMissingPeak));
  viewMissingPeak = holes ? std::max(viewMissingPeak, missingInView) : 0;
  // Holes are reported only at thermal level 0. On a warmer device ChunkMipSkip then reacts to the
  // backlog alone.
  LoadingSituation::Now().viewHoles = holes && ThermalGovernor::Level() == 0;
}

void StreamInterest::ObserveSelection(double fit, ChunkCosts costs) {
  fitDistance = fit;
  chunkCosts = std::move(costs);
}

// ---- How a chunk is loaded

int StreamInterest::ChunkMipSkip(const RegionStreamChunk& chunk, const std::string& job) const {
  const int chosen = GameGraphicsSettings::TextureMipSkip();
  if (!stream.host.networkWorld || !stream.position) return chosen;
  // The larger skip wins, so the player's setting is not undercut: a setting of 1 becomes 2 for a
  // far chunk, and a setting of 3 stays 3.
  if (std::sqrt(Rank::DistanceSquared(chunk, *stream.position)) > NetworkNearRadius())
    return std::max(chosen, FarChunkSkip);
  if (!LoadingSituation::Now().viewHoles && !HasBacklog()) return chosen;
  // Nearby chunks lose detail only while holes or a backlog exist, and only if their last reported
  // cost is at least 4 MiB. A chunk without a reported cost keeps the chosen detail.
  const auto cost = chunkCosts.find(NetworkChunkKey(job, chunk.id));
  const bool heavy = cost != chunkCosts.end() && cost->second >= HeavyChunkBytes;
  return heavy ? std::max(chosen, HeavyChunkSkip) : chosen;
}

int StreamInterest::NetworkChunkLoadPriority(const RegionStreamChunk& chunk) const {
  const std::optional<Vec3>& position = stream.position;
  if (!stream.host.networkWorld || !position) return WorldLoadPriority::Default;
  const double squared = Rank::DistanceSquared(chunk, *position), distance = std::sqrt(squared);
  const bool near = distance <= NetworkNearRadius(), visible = Rank::Visible(chunk, NetworkViewPlanes(*position));
  // Class 0 is the immediate surroundings, whether visible or not. After that, near and visible
  // gives 1, near but out of view or far but visible gives 2, and far and out of view gives 3.
  const int rankClass = near && distance <= Rank::Immediate ? 0 : 1 + !near + !visible;
  return WorldLoadPriority::World(rankClass, Rank::Ring(Rank::OrderSquared(squared, visible)));
}

}  // namespace orvessa
