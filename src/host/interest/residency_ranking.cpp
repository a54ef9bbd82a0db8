/*
 * Merges the chunks that several regions propose into one list of candidates with priorities, then
 * narrows the circle to what the chunk budget holds. The constructor measures each proposal from
 * the viewer and stores its distance at the same index as its candidate. FitNetworkCircle reads
 * both lists by that index, so it must run before anyone reorders or erases entries in the public
 * list.
 */
#include "host/interest/residency_ranking.h"

#include <algorithm>

#include "host/interest/visibility_filter.h"
#include "world/regions/world_streaming_rank.h"

namespace orvessa {
namespace {

using Rank = WorldStreamingRank;

constexpr double NarrowestPath = 12, WidestPath = 24;
constexpr double AheadCosine = 0.35, Nothing = 1e-4;

// Relies on the order of the Priority enum: OnPath and Retained come after View and therefore lie
// outside the circle.
bool InCircle(const WorldResidencyCandidate& candidate) {
  return !candidate.required && candidate.priority <= ResidencyRanking::View;
}

}  // namespace

ResidencyRanking::ResidencyRanking(std::span<const NetworkBudgetOwner> owners, const Viewer& viewer,
                                   const VisibilityFilter& visibility)
    : viewer(viewer) {
  for (int owner = 0; owner < std::ssize(owners); ++owner) {
    const LoadedRegion& region = *owners[owner].region;
    const std::vector<PlannedChunk>& planned = owners[owner].candidate.chunks;
    for (int order = 0; order < std::ssize(planned); ++order) {
      const RegionStreamChunk& chunk = region.catalog->Chunk(planned[order].id);
      const double squared = Rank::DistanceSquared(chunk, viewer.center), distance = std::sqrt(squared);
      // The binary search finds ids reliably only while the owner's required list is sorted.
      const bool required = std::ranges::binary_search(owners[owner].required, chunk.id);
      const bool resident = region.streamer->IsResident(chunk.id);
      const bool isHidden = !required && visibility.HiddenByVisibility(region, chunk.id, distance);
      hidden += isHidden;
      // A hidden chunk that is already resident stays in the list as Retained. Only absent ones
      // are skipped, but both kinds are counted.
      if (isHidden && !resident) continue;
      const glm::dvec2 offset = chunk.OffsetFrom(viewer.center.x, viewer.center.z);
      distances.push_back(distance);
      candidates.push_back({.owner = owner,
                            .id = chunk.id,
                            .fileBytes = planned[order].closure->bytes,
                            .required = required,
                            .resident = resident,
                            .priority = isHidden ? Retained : PriorityOf(chunk, distance),
                            .order = order,
                            .distanceSquared = resident
                                                   ? Rank::HeldSquared(distance)
                                                   : Rank::OrderSquared(squared, Rank::Visible(chunk, viewer.view)),
                            .sector = MobileWorldPolicy::Sector(offset.x, offset.y)});
    }
  }
}

ResidencyRanking::Priority ResidencyRanking::PriorityOf(const RegionStreamChunk& chunk, double distance) const {
  if (distance <= std::min(Rank::Immediate, viewer.nearRadius)) return Immediate;
  // A near radius of 40 gives a margin of 20, while 10 is raised to 12 and 96 is cut to 24.
  const double margin = std::clamp(viewer.nearRadius / 2, NarrowestPath, WidestPath);
  const bool onPath = chunk.OnPath(viewer.center, viewer.direction, viewer.forwardDistance, margin);
  const bool ahead = onPath || AheadOf(chunk);
  if (distance <= viewer.nearRadius) return ahead ? NearAhead : Near;
  if (chunk.DistanceSquared(viewer.center.x, viewer.center.z) <= viewer.viewRadius * viewer.viewRadius)
    return ahead ? ViewAhead : View;
  return onPath ? OnPath : Retained;
}

bool ResidencyRanking::AheadOf(const RegionStreamChunk& chunk) const {
  const glm::dvec2 direction(viewer.direction), offset = chunk.OffsetFrom(viewer.center.x, viewer.center.z);
  // Normalizing a zero vector would give NaN, so a standing player has nothing ahead.
  if (glm::length(direction) <= Nothing) return false;
  return glm::length(offset) < Nothing || glm::dot(glm::normalize(offset), glm::normalize(direction)) >= AheadCosine;
}

double ResidencyRanking::FitDistanceOf(std::size_t candidate) const {
  // A resident chunk at 200 m competes as if at 152 m and so beats an absent one at 160 m. This
  // keeps chunks at the rim from being swapped back and forth.
  return std::max(0.0, distances[candidate] - (candidates[candidate].resident ? FitHysteresis : 0));
}

double ResidencyRanking::FitNetworkCircle(int chunkLimit) {
  std::vector<double> inCircle;
  for (std::size_t i = 0; i < candidates.size(); ++i)
    if (InCircle(candidates[i])) inCircle.push_back(FitDistanceOf(i));
  const int required = int(std::ranges::count_if(candidates, &WorldResidencyCandidate::required));
  // With a limit of 64 and 6 required chunks, 64 - 8 - 6 = 50 places remain for the circle.
  const double fit = Rank::FitDistance(inCircle, std::max(0, chunkLimit - chunkLimit / FitReserveDivisor - required));
  // Compares the same shortened distances that the fit was computed from. Demoted chunks stay
  // Retained, so a later call with a larger limit does not bring them back.
  for (std::size_t i = 0; i < candidates.size(); ++i)
    if (InCircle(candidates[i]) && FitDistanceOf(i) > fit) candidates[i].priority = Retained;
  return fit;
}

}  // namespace orvessa
