#pragma once

#include <span>
#include <vector>

#include "host/regions/stream_state.h"
#include "world/streaming/region_plan.h"

namespace orvessa {

class VisibilityFilter;

// A region that shares the budget in one pass.
struct NetworkBudgetOwner {
  SharedRegion region;
  ChunkIds required;  // sorted
  RegionPlan candidate{}, selected{};
};

// Assigns priorities to all chunks that the regions propose, as seen from one place.
class ResidencyRanking {
 public:
  enum Priority { Immediate, NearAhead, Near, ViewAhead, View, OnPath, Retained };
  static constexpr int FitReserveDivisor = 8;  // share of the budget that the circle leaves to the way ahead
  static constexpr double FitHysteresis = 48;  // metres by which a resident chunk may lie outside the fitted circle

  struct Viewer {
    Vec3 center{};
    Vec2 direction{};  // zero while standing
    double nearRadius = 0, viewRadius = 0, forwardDistance = 0;
    RegionView view{};
  };

  ResidencyRanking(std::span<const NetworkBudgetOwner> owners, const Viewer& viewer,
                   const VisibilityFilter& visibility);

  // Moves chunks outside the widest circle that `chunkLimit` chunks can fill to the end. Returns its radius.
  double FitNetworkCircle(int chunkLimit);

  std::vector<WorldResidencyCandidate> candidates;
  int hidden = 0;  // chunks hidden by the filter

 private:
  Priority PriorityOf(const RegionStreamChunk& chunk, double distance) const;
  bool AheadOf(const RegionStreamChunk& chunk) const;
  double FitDistanceOf(std::size_t candidate) const;

  const Viewer viewer;
  std::vector<double> distances;  // one for each candidate
};

}  // namespace orvessa
