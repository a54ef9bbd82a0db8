/*
 * Does the arithmetic that turns finger movements, slider values and heights into drag distances,
 * turning boosts and zoom distances. It reads no input and moves no camera. The drag, its
 * acceleration and the pair of touches keep state between calls, whereas zoom factors follow from
 * the arguments alone. Bad numbers give a neutral factor of 1 in the acceleration and the pinch,
 * but an exception in the zoom range.
 */
#include "world/camera/camera_gestures.h"

#include <algorithm>

#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr float MaximumBoost = 3, SpeedSmoothing = 12;
constexpr float BoostPerPad = 0.8f, MostBoostByDistance = 1.2f, BoostStartSpeed = 300, BoostSpeedRange = 1200;
constexpr float SpeedBoostStartPointsPerSecond = 200, SpeedBoostRangePointsPerSecond = 900, MaximumSpeedBoost = 2.5f;
constexpr float ZoomPerPoint = 0.0015f, MostZoomPerStep = 0.3f;
constexpr double FarthestCamera = 10'000'000;

bool IsFinite(Vec2 v) { return std::isfinite(v.x) && std::isfinite(v.y); }

void Require(bool holds, const char* message) {
  if (!holds) throw ArgumentError(message);
}

}  // namespace

bool CameraDragGesture::Begin(int id, Vec2 position, float activationThreshold) {
  if (Captured()) return false;
  if (!IsFinite(position) || !std::isfinite(activationThreshold) || activationThreshold <= 0)
    throw RangeError("A drag needs a finite place and threshold", "activationThreshold");
  pointer = id;
  origin = position;
  threshold = activationThreshold;
  return true;
}

std::optional<Vec2> CameraDragGesture::Move(int id, Vec2 position) {
  if (!Captured() || id != pointer) return std::nullopt;
  const Vec2 way = position - origin;
  // A movement that is not finite ends the gesture, which is why Captured is asked again below.
  if (!IsFinite(way)) Cancel();
  // The larger axis counts: at a threshold of 10, a way of (8, 8) yields nothing. Coming back
  // within the threshold yields nothing again, though Free stays true.
  if (!Captured() || std::max(std::abs(way.x), std::abs(way.y)) < threshold) return std::nullopt;
  free = true;
  return way;
}

float CameraDragAcceleration::Sample(Vec2 points, float seconds) {
  if (!IsFinite(points) || !std::isfinite(seconds)) {
    Reset();
    return 1;
  }
  // The first sample only stores its place. Later ones close part of the gap to the measured
  // speed, about 18 percent in a sixtieth of a second, so the smoothing does not depend on the
  // frame rate.
  if (seconds > 0 && last)
    speed += (1 - std::exp(-SpeedSmoothing * seconds)) * (glm::distance(*last, points) / seconds - speed);
  last = points;
  return Boost(glm::length(points), speed);
}

float CameraDragAcceleration::Boost(float distance, float speed) {
  if (!IsFinite({distance, speed})) return 1;
  // A distance of 88 adds 0.8 and a speed of 900 adds 0.5, which gives 2.3. Both at their limits
  // would give 3.2, hence the cap.
  return std::min(MaximumBoost, 1 + Clamp((distance / PadRadiusPoints - 1) * BoostPerPad, 0, MostBoostByDistance) +
                                    Clamp((speed - BoostStartSpeed) / BoostSpeedRange, 0, 1));
}

bool CameraWorldTouches::Begin(int id) {
  // Negative ids, such as the mouse's, are refused because a place below 0 counts as empty.
  if (id < 0 || id == first || id == second || PairReady()) return false;
  (first < 0 ? first : second) = id;
  return true;
}

float CameraZoomInput::ScaleForPixels(float pixels, float pixelsPerPoint, float seconds) {
  if (!IsFinite({pixels, pixelsPerPoint}) || pixelsPerPoint <= 0) return 1;
  const float points = pixels / pixelsPerPoint, speed = seconds > 0 ? std::abs(points) / seconds : 0;
  const float boost =
      Clamp(1 + (speed - SpeedBoostStartPointsPerSecond) / SpeedBoostRangePointsPerSecond, 1, MaximumSpeedBoost);
  // 11 points in 0.01 seconds are 1100 per second, so the boost is 2 and the factor exp(0.033),
  // about 1.034. The exponential keeps the factor above 0.
  return std::exp(Clamp(points * ZoomPerPoint * boost, -MostZoomPerStep, MostZoomPerStep));
}

CameraZoomRange::CameraZoomRange(double minimum, double maximum) : minimum(minimum), maximum(maximum) {
  Require(minimum > 0 && minimum <= maximum && maximum <= FarthestCamera, "Finite ordered camera range required");
}

double CameraZoomRange::Clamp(double distance) const {
  Require(std::isfinite(distance), "Finite camera distance required");
  return std::clamp(distance, minimum, maximum);
}

double CameraZoomRange::FromSlider(double value) const {
  Require(std::isfinite(value), "Finite slider value required");
  // Equal slider steps multiply the distance equally: halfway between 2 and 50 lies 10.
  return Clamp(minimum * std::pow(maximum / minimum, std::clamp(value, 0.0, 1.0)));
}

double CameraZoomRange::ToSlider(double distance) const {
  distance = Clamp(distance);
  // Equal limits would divide by log(1), which is 0.
  return maximum == minimum ? 0 : std::log(distance / minimum) / std::log(maximum / minimum);
}

double CameraZoomRange::PitchSine(double pitch) {
  Require(pitch >= -90 && pitch <= 80, "Supported orbit pitch required");
  return std::sin(glm::radians(std::max(0.0, pitch)));
}

double CameraZoomRange::DistanceForHeight(double height, double pitch) const {
  Require(height >= 0 && std::isfinite(height), "Finite nonnegative height required");
  const double sine = PitchSine(pitch);
  // A height of 5 at 30 degrees needs a distance of 10. At a sine of 0 no distance gains height,
  // so a positive height gets the maximum and 0 the minimum.
  return sine != 0 ? Clamp(height / sine) : height > 0 ? maximum : minimum;
}

}  // namespace orvessa
