#pragma once

#include <optional>

#include "world/camera/camera_gestures.h"

namespace engine {
class Input;
}  // namespace engine

namespace orvessa {

// The stick on the screen. Points and its area are in pixels from the top left.
class MobileJoystick {
 public:
  // The HUD's skin may set other values.
  float radius = 0.35f;  // distance of full deflection, as a share of the area's width
  float deadZone = 0.16f;

  // x to the right, y up; at most 1 long, and zero within the dead zone.
  Vec2 Value() const { return value; }
  bool Captured() const { return finger != NoPointer; }
  bool OwnsFinger(int id) const { return Captured() && finger == id; }

  bool Begin(int id, Vec2 point, const Rect& area);
  void Move(int id, Vec2 point, const Rect& area);
  void Reset() {
    finger = NoPointer;
    value = {};
  }
  void ReadInput(const Input& input, const Rect& area, float screenHeight);
  // For the interface in immediate mode.
  void Draw(const Rect& area) const;

 private:
  int finger = NoPointer;
  Vec2 value{};
};

// Decides when a held stick sends a command: at once, and then every 0.15 s.
class JoystickMovementIntent {
 public:
  static constexpr double RequestIntervalSeconds = 0.15;

  bool Due(double now, bool moving);
  void Reset() { nextRequest.reset(); }
  // Returns the distance to the target of a command: the way of one second, from 1.5 to 20 m.
  static float TargetDistanceMetres(double metresPerSecond);

 private:
  std::optional<double> nextRequest;
};

}  // namespace orvessa
