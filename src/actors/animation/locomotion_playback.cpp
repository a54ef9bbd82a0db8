/*
 * Derives a clip's ground speed from sampled positions and turns an actor's speed into a playback
 * rate. Measure first tries the root's path; if the root does not travel, AddStance gathers
 * velocities of both feet while they are planted and FootStance reduces them to one speed. Both
 * ways end in Calibration, which applies the speed limits. StepSpeed and Rate keep no state and
 * give usable numbers for bad input too.
 */
#include "actors/animation/locomotion_playback.h"

#include <algorithm>
#include <vector>

namespace orvessa {
namespace {

constexpr std::size_t FewestSamples = 8, MostSamples = 257, FewestStances = 4;
constexpr double SlowestSpeed = 0.05, FastestSpeed = 20;
constexpr double ShortestStride = 0.15, LeastStraightness = 0.9;
constexpr double PlantedMetres = 0.005, PlantedShare = 0.2;  // a foot this near its lowest point is on the ground
constexpr double LeastCoherence = 0.65, StancePercentile = 0.75;

MotionPoint Level(const MotionPoint& way) { return {way.x, 0, way.z}; }

std::optional<LocomotionCalibration> Calibration(double speed, const MotionPoint& way, std::string_view source) {
  // Written as a negation so that NaN is refused as well. A way of length 0 has no direction to
  // normalize.
  if (!(speed >= SlowestSpeed && speed <= FastestSpeed) || way.Length() == 0) return {};
  return LocomotionCalibration{speed, way * (1 / way.Length()), source};
}

void AddStance(LocomotionPlayback::Samples foot, double interval, std::vector<MotionPoint>& velocities) {
  const auto [lowest, highest] = std::ranges::minmax(foot, {}, &MotionPoint::y);
  // A foot that rises 0.10 m counts as planted up to 0.02 m above its lowest point; one that rises
  // 0.01 m, up to the minimum of 0.005 m.
  const double planted = lowest.y + std::max(PlantedMetres, PlantedShare * (highest.y - lowest.y));
  for (std::size_t i = 1; i < foot.size(); ++i) {
    const MotionPoint velocity = Level(foot[i] - foot[i - 1]) * (1 / interval);
    // Both ends of the interval must be planted, which leaves out the moments of landing and
    // lifting.
    if (std::max(foot[i].y, foot[i - 1].y) <= planted && velocity.Length() > SlowestSpeed)
      velocities.push_back(velocity);
  }
}

std::optional<LocomotionCalibration> FootStance(const std::vector<MotionPoint>& velocities) {
  MotionPoint sum;
  double magnitudes = 0;
  for (const MotionPoint& velocity : velocities) {
    sum = sum + velocity;
    magnitudes += velocity.Length();
  }
  // Velocities that point different ways cancel in the sum. Three of 1 m/s forward and one
  // backward give 2 against 4, a share of 0.5, and are refused. Past this test the sum cannot be
  // 0, so the division below is sound.
  if (velocities.size() < FewestStances || sum.Length() < LeastCoherence * magnitudes) return {};
  std::vector<double> speeds;
  for (const MotionPoint& velocity : velocities) {
    const double along = (velocity.x * sum.x + velocity.z * sum.z) / sum.Length();
    if (along > SlowestSpeed) speeds.push_back(along);
  }
  if (speeds.size() < FewestStances) return {};
  std::ranges::sort(speeds);
  // The index is rounded down: of 9 speeds, 8 * 0.75 = 6 picks the seventh smallest.
  return Calibration(speeds[std::size_t(double(speeds.size() - 1) * StancePercentile)], sum, "foot_stance");
}

}  // namespace

std::optional<LocomotionCalibration> LocomotionPlayback::Measure(Samples left, Samples right, Samples root,
                                                                 double seconds) {
  const std::size_t count = root.size();
  if (left.size() != count || right.size() != count || count < FewestSamples || count > MostSamples || !(seconds > 0) ||
      !std::isfinite(seconds))
    throw ArgumentError("A bounded complete clip sample is required");

  double path = 0;
  for (std::size_t i = 1; i < count; ++i) path += (root[i] - root[i - 1]).HorizontalLength();
  const MotionPoint stride = Level(root.back() - root.front());
  // The net stride is compared with the path walked. A stride of 1 m over a path of 1.05 m is
  // travel; over 1.2 m it is too crooked, and the feet decide instead.
  if (stride.Length() >= ShortestStride && stride.Length() > LeastStraightness * path)
    return Calibration(stride.Length() / seconds, stride, "root_stride");

  std::vector<MotionPoint> velocities;
  // The samples enclose count - 1 intervals: 17 samples over 1.6 seconds lie 0.1 seconds apart.
  for (const Samples foot : {left, right}) AddStance(foot, seconds / double(count - 1), velocities);
  return FootStance(velocities);
}

// Returns 0 for a standing actor, for a step without time and for a result that is not finite.
double LocomotionPlayback::StepSpeed(const MotionPoint& before, const MotionPoint& after, double seconds, bool moving) {
  const double speed = moving && seconds > 0 ? (after - before).HorizontalLength() / seconds : 0;
  return std::isfinite(speed) ? speed : 0;
}

double LocomotionPlayback::Rate(double actual, double clip, double fallbackMultiplier) {
  if (!(actual > 0) || !std::isfinite(actual)) return 0;
  // An actor at 3 m/s with a clip of 1.5 m/s gets rate 2. Without a usable clip speed the fallback
  // is the rate itself, and the limit of 8 applies to both.
  const double rate = clip > 0 && std::isfinite(clip) ? actual / clip : fallbackMultiplier;
  return std::isfinite(rate) ? std::clamp(rate, 0.0, MaximumPlaybackRate) : 1;
}

}  // namespace orvessa
