#pragma once

#include <optional>

#include "engine/math.h"
#include "settings/base.h"

// The arithmetic of the camera's gestures. A point is a pixel divided by the pointer scale.
namespace orvessa {

// Pointer ids beside those of fingers, which count from 0.
inline constexpr int NoPointer = -1, MousePointer = -2;

// Drag of the one finger that turns the camera.
class CameraDragGesture {
 public:
  // Returns false while another pointer holds the gesture. RangeError for a position or threshold that is not a valid
  // number.
  bool Begin(int id, Vec2 position, float activationThreshold);
  // Returns the movement since Begin; nothing for another pointer or within the threshold.
  std::optional<Vec2> Move(int id, Vec2 position);
  void Cancel() { *this = {}; }

  bool Captured() const { return pointer != NoPointer; }
  // True once the pointer has left the threshold.
  bool Free() const { return free; }
  int Pointer() const { return pointer; }
  Vec2 Origin() const { return origin; }

 private:
  int pointer = NoPointer;
  Vec2 origin{};
  float threshold = 0;
  bool free = false;
};

// In the smooth mode a finger that goes far or fast turns the camera up to three times as quickly.
class CameraDragAcceleration {
 public:
  static constexpr float PadRadiusPoints = 44;

  float Sample(Vec2 points, float seconds);
  static float Boost(float distancePoints, float speedPointsPerSecond);
  void Reset() { *this = {}; }

 private:
  std::optional<Vec2> last;
  float speed = 0;
};

// The two fingers that may form a pinch.
struct CameraWorldTouches {
  bool Begin(int id);
  bool PairReady() const { return first >= 0 && second >= 0; }

  int first = NoPointer, second = NoPointer;
};

struct CameraZoomInput {
  // Factor on the distance for one step of a pinch. `pixels` is how much closer the fingers have come.
  static float ScaleForPixels(float pixels, float pixelsPerPoint, float seconds);
};

// Range of camera distances in metres. ArgumentError for values that are not numbers, and for a pitch outside -90 to
// 80.
class CameraZoomRange {
 public:
  CameraZoomRange(double minimum, double maximum);

  double Minimum() const { return minimum; }
  double Maximum() const { return maximum; }
  double Clamp(double distance) const;
  // Distance for a position of the logarithmic slider, which runs from 0 to 1.
  double FromSlider(double value) const;
  double ToSlider(double distance) const;
  double Height(double distance, double pitch) const { return Clamp(distance) * PitchSine(pitch); }
  double DistanceForHeight(double height, double pitch) const;
  // Sine of the pitch; 0 for a camera that looks up.
  static double PitchSine(double pitch);

 private:
  double minimum, maximum;
};

}  // namespace orvessa
