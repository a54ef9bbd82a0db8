/*
 * Turns rank, distance and measured frame times into a level of detail and a pose interval for
 * each actor. ObserveMainThread lowers the pressure limit while frames run long and raises it
 * again after a calm time, and the other decisions read it through EffectiveDetailedActors.
 * ActorSampleClock then spreads the poses of different actors over time.
 */
#include "actors/animation/actor_lod_policy.h"

#include <cmath>

#include "runtime/errors.h"

namespace orvessa {
namespace {

constexpr double OverFactor = 1.1, CalmFactor = 0.85;  // shares of the budget
constexpr double ShrinkSeconds = 1, GrowSeconds = 4;
constexpr int GrowthStep = 4, DressedForEachDetailed = 3;

constexpr double FarFromMetres = 64, FarUntilMetres = 48;
constexpr int CrowdSampleRank = 32;
constexpr double NearInterval = 0.1, CrowdInterval = 0.2, PressureFloorFactor = 1.5;

bool IsAmount(double value) { return std::isfinite(value) && value >= 0; }

}  // namespace

void ActorLodPolicy::ObserveMainThread(double smoothedMs, double budgetMs, double seconds) {
  if (!(smoothedMs > 0 && budgetMs > 0 && seconds > 0) || !std::isfinite(smoothedMs + seconds)) return;
  // With a budget of 10 ms, frames above 11 ms count as over and those below 8.5 ms as calm.
  // Anything between clears both sums, so the limit holds still.
  overSeconds = smoothedMs > budgetMs * OverFactor ? overSeconds + seconds : 0;
  calmSeconds = smoothedMs < budgetMs * CalmFactor ? calmSeconds + seconds : 0;
  const int detailed = EffectiveDetailedActors();
  if (overSeconds >= ShrinkSeconds) {
    overSeconds = 0;
    // Shrinks by a quarter, rounded down: 32, 24, 18, 13, 9, and then 8 instead of 6.
    if (detailed > MinimumDetailedActors) pressureLimit = std::max(MinimumDetailedActors, detailed * 3 / 4);
  } else if (calmSeconds >= GrowSeconds) {
    calmSeconds = 0;
    // Grows by 4, as in 8, 12, 16. From 28 with a chosen limit of 32 the pressure limit is lifted
    // altogether.
    if (detailed < detailedActorsLimit)
      pressureLimit = detailed + GrowthStep < detailedActorsLimit ? detailed + GrowthStep : Unlimited;
  }
}

void ActorLodPolicy::ResetPressure() {
  pressureLimit = Unlimited;
  overSeconds = calmSeconds = 0;
}

bool ActorLodPolicy::AtPressureFloor() const {
  return pressureLimit <= MinimumDetailedActors && detailedActorsLimit > MinimumDetailedActors;
}

int ActorLodPolicy::DressedActors() const {
  return std::clamp(DressedForEachDetailed * EffectiveDetailedActors(), MinimumDressedActors, MaximumDressedActors);
}

VisualLod ActorLodPolicy::Select(int rank, double distance, bool important, VisualLod previous) const {
  if (rank < 0 || !IsAmount(distance)) throw ArgumentError("Invalid actor LOD input");
  if (important || rank < EffectiveDetailedActors()) return VisualLod::Full;
  // The two distances keep an actor from flickering between levels: at 50 m a far one stays far
  // and a reduced one stays reduced.
  return distance > (previous == VisualLod::Far ? FarUntilMetres : FarFromMetres) ? VisualLod::Far : VisualLod::Reduced;
}

double ActorLodPolicy::Interval(VisualLod lod, int rank) const {
  if (lod == VisualLod::Full) return 0;
  const double seconds = lod == VisualLod::Reduced && rank < CrowdSampleRank ? NearInterval : CrowdInterval;
  return AtPressureFloor() ? seconds * PressureFloorFactor : seconds;
}

bool ActorSampleClock::Due(double now, double step, int objectId, bool force) {
  if (!IsAmount(now) || !IsAmount(step)) throw ArgumentError("Invalid animation sample clock");
  if (step == 0) {
    // Forgets the interval, so the first call with a step above 0 is due at once.
    Reset();
    return true;
  }
  // The product wraps around in 32 bits, which scatters neighbouring ids over phases from 0 to 1.
  // With a step of 0.2 s and a phase of 0.25, the bucket changes from 5 to 6 at 1.15 s instead of
  // 1.2 s.
  const double phase = double(std::uint32_t(objectId) * 2654435761u) / std::numeric_limits<std::uint32_t>::max();
  const double current = std::floor(now / step + phase);
  const bool due = force || step != interval || now < previous || current != bucket;
  previous = now;
  interval = step;
  bucket = current;
  return due;
}

}  // namespace orvessa
