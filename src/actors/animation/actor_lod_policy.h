#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>

#include "measure/base.h"

namespace orvessa {

enum class VisualLod {
  Full,     // posed in every frame
  Reduced,  // posed a few times a second
  Far,
};

// Level of detail for an actor, by its rank among the chosen ones. While frames take too long, fewer actors get full
// detail.
class ActorLodPolicy {
 public:
  static constexpr int MinimumDetailedActors = 8, MinimumDressedActors = 16, MaximumDressedActors = 32;
  static constexpr int PreparedOutfitMargin = 16;  // additional actors whose clothes are fetched in advance

  // Sets the limit that the player has chosen.
  void SetDetailedActorsLimit(int limit) { detailedActorsLimit = std::clamp(limit, 1, 256); }
  int EffectiveDetailedActors() const { return std::min(detailedActorsLimit, pressureLimit); }
  // Called for each timed frame, with its length. Invalid values are ignored.
  void ObserveMainThread(double smoothedMs, double budgetMs, double seconds);
  void ResetPressure();
  bool AtPressureFloor() const;

  int DressedActors() const;
  bool Dresses(int rank, bool important) const { return important || (rank >= 0 && rank < DressedActors()); }
  VisualLod Select(int rank, double distance, bool important, VisualLod previous) const;
  // Seconds between two poses; 0: every frame.
  double Interval(VisualLod lod, int rank) const;

 private:
  static constexpr int Unlimited = std::numeric_limits<int>::max();

  int detailedActorsLimit = 32, pressureLimit = Unlimited;
  double overSeconds = 0, calmSeconds = 0;
};

// Tells once in each interval that a pose is due, at a time that differs between actors.
class ActorSampleClock {
 public:
  bool Due(double now, double step, int objectId, bool force);
  void Reset() { *this = {}; }

 private:
  double bucket = 0, previous = -1, interval = -1;
};

}  // namespace orvessa
