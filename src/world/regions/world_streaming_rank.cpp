/*
 * Computes the terms that order chunks by urgency. Distances stay squared until Ring takes the
 * root, while HeldSquared starts from a plain distance.
 */
#include "world/regions/world_streaming_rank.h"

#include <algorithm>
#include <limits>

#include "import/pacing/level_gap.h"
#include "runtime/numbers.h"
#include "world/regions/mobile_world_policy.h"

namespace orvessa {

double WorldStreamingRank::DistanceSquared(const RegionStreamChunk& chunk, Vec3 viewer) {
  constexpr double VerticalWeight = 4;
  // A gap of 5 adds (4 · 5)² = 400 to the squared distance.
  const double gap = VerticalWeight * LevelGap(chunk.min.y, chunk.max.y, viewer.y);
  return chunk.DistanceSquared(viewer.x, viewer.z) + gap * gap;
}

bool WorldStreamingRank::Visible(const RegionStreamChunk& chunk, const RegionView& view) {
  return !view || chunk.Visible(*view, FrustumMargin);
}

double WorldStreamingRank::HeldSquared(double distance) {
  // A held chunk at 50 counts as 18 and yields 324; up to 32 it yields 0.
  const double preferred = std::max(0.0, distance - HeldPreference);
  return preferred * preferred;
}

int WorldStreamingRank::Ring(double orderSquared) {
  // std::max(0.0, NaN) would give 0 and so the most urgent ring; NaN has to go last instead.
  if (std::isnan(orderSquared)) return std::numeric_limits<int>::max();
  return TruncateTo<int>(std::sqrt(std::max(0.0, orderSquared)) / RingWidth);
}

int WorldStreamingRank::ViewRank(int sector, int view) {
  if (sector < 0 || view < 0) return 0;
  // Sectors form a circle, so the shorter way round counts: of 8 sectors, 7 and 1 are 2 apart, not
  // 6.
  const int apart = std::abs(sector - view) % MobileWorldPolicy::Sectors;
  return std::min(apart, MobileWorldPolicy::Sectors - apart);
}

double WorldStreamingRank::FitDistance(std::span<double> distances, int keep) {
  if (keep < 0) throw ArgumentError("Bounded fit input required");
  if (keep >= std::ssize(distances)) return std::numeric_limits<double>::infinity();
  if (keep == 0) return 0;
  const auto last = distances.begin() + keep - 1;
  std::nth_element(distances.begin(), last, distances.end(), DoubleLess);
  return *last;
}

}  // namespace orvessa
