#pragma once

#include <span>
#include <vector>

#include "host/regions/stream_state.h"
#include "world/streaming/world_window_plan.h"

namespace orvessa {

class VisibilityFilter;

// A region that takes part in one pass over the budget.
struct NetworkBudgetOwner {
  SharedRegion region;
  ChunkIds required;  // sorted
  WorldWindowPlan candidate{}, selected{};
};

// Gives each chunk that any region proposes its priority, as seen from one place.
class ResidencyRanking {
 public:
  enum Priority { Immediate, NearAhead, Near, ViewAhead, View, OnPath, Retained };
  static constexpr int FitReserveDivisor = 8;  // the circle leaves this part of the budget to the way ahead
  static constexpr double FitHysteresis = 48;  // metres by which a resident chunk may lie outside the fitted circle

  struct Viewer {
    Vec3 center{};
    Vec2 direction{};  // zero: he stands
    double nearRadius = 0, viewRadius = 0, forwardDistance = 0;
    RegionView view{};
  };

  ResidencyRanking(std::span<const NetworkBudgetOwner> owners, const Viewer& viewer,
                   const VisibilityFilter& visibility);

  // Sends to the back what lies outside the widest circle that so many chunks can fill. Gives its radius.
  double FitNetworkCircle(int chunkLimit);

  std::vector<WorldResidencyCandidate> candidates;
  int hidden = 0;  // by the filter

 private:
  Priority PriorityOf(const RegionStreamChunk& chunk, double distance) const;
  bool AheadOf(const RegionStreamChunk& chunk) const;
  double FitDistanceOf(std::size_t candidate) const;

  const Viewer viewer;
  std::vector<double> distances;  // one for each candidate
};

}  // namespace orvessa
