#pragma once

#include <compare>
#include <span>

#include "world/regions/region_stream_chunk.h"

namespace orvessa {

// How urgent a chunk is for a viewer. All selections share these rules, so that they agree on what comes first.
struct WorldStreamingRank {
  static constexpr double Immediate = 40;       // metres; nearer chunks are needed at once
  static constexpr double HeldPreference = 32;  // metres by which a resident chunk counts as nearer
  static constexpr double HiddenScale = 4;      // on the squared distance: out of view is twice as far
  static constexpr double FrustumMargin = 16, RingWidth = 16;

  // Orders by ring, then by the angle to the view, then by distance.
  struct Key {
    int ring = 0, viewRank = 0;
    double order = 0;
    auto operator<=>(const Key&) const = default;
  };

  // Squared distance. A chunk on another storey counts as farther than one at the same distance on the viewer's own.
  static double DistanceSquared(const RegionStreamChunk& chunk, Vec3 viewer);
  static bool Visible(const RegionStreamChunk& chunk, const RegionView& view);
  static double OrderSquared(double rankedSquared, bool visible) { return rankedSquared * (visible ? 1 : HiddenScale); }
  static double HeldSquared(double distance);
  static int Ring(double orderSquared);
  // Returns the distance in sectors, 0 to 4; 0 when either is unknown.
  static int ViewRank(int sector, int view);
  static Key KeyOf(double orderSquared, int sector, int view) {
    return {Ring(orderSquared), ViewRank(sector, view), orderSquared};
  }
  // Returns the radius of the circle that contains `keep` of the distances; infinite when all fit. Reorders
  // `distances`.
  static double FitDistance(std::span<double> distances, int keep);
};

}  // namespace orvessa
