#pragma once

#include <optional>

#include "engine/math.h"
#include "settings/base.h"

// The arithmetic of the camera's gestures. A point is a pixel divided by the pointer scale.
namespace orvessa {

// Fingers count from 0.
inline constexpr int NoPointer = -1, MousePointer = -2;

// The one finger that turns the camera.
class CameraDragGesture {
 public:
  // False while another one holds it. RangeError for a place or a threshold that is no sound number.
  bool Begin(int id, Vec2 position, float activationThreshold);
  // The way from the origin; nothing for another pointer, and within the threshold.
  std::optional<Vec2> Move(int id, Vec2 position);
  void Cancel() { *this = {}; }

  bool Captured() const { return pointer != NoPointer; }
  // It has been beyond its threshold.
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
  // What one step of a pinch multiplies the distance by. `pixels` is by how much the fingers have come together.
  static float ScaleForPixels(float pixels, float pixelsPerPoint, float seconds);
};

// Metres. ArgumentError for what is no number, and for a pitch outside -90 to 80.
class CameraZoomRange {
 public:
  CameraZoomRange(double minimum, double maximum);

  double Minimum() const { return minimum; }
  double Maximum() const { return maximum; }
  double Clamp(double distance) const;
  // The slider is logarithmic, from 0 to 1.
  double FromSlider(double value) const;
  double ToSlider(double distance) const;
  double Height(double distance, double pitch) const { return Clamp(distance) * PitchSine(pitch); }
  double DistanceForHeight(double height, double pitch) const;
  // 0 for a camera that looks up.
  static double PitchSine(double pitch);

 private:
  double minimum, maximum;
};

}  // namespace orvessa
