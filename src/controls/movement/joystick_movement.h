#pragma once

#include <optional>

#include "controls/movement/joystick_geo_slide.h"
#include "session/fault_window.h"

namespace orvessa {

struct Movement;
struct WorldEntity;

// Moves the character by the stick, the keys and a gamepad, relative to the camera. Also finds the target of such a
// move, and of a tap on a place where the character cannot stand.
class JoystickMovement {
 public:
  explicit JoystickMovement(Movement& movement) : m(movement) {}

  // Call one of these once a frame: Rest while something is open over the world, else HandleMovement.
  void HandleMovement();
  void Rest();

  // Used by the queue. Returns nullopt if the character cannot go that way.
  std::optional<Vec3> ResolveJoystickTarget(Vec3 origin, Vec3 direction);
  // Returns where the character is to be shown. After the stick was released it halts at once, although the server
  // still has it running.
  Vec3 JoystickSettleTarget(const WorldEntity& player, Vec3 target);
  void ForgetSettle() { settle.reset(); }

  bool WalkableTap(Vec3 point);
  std::optional<Vec3> TapDirectionTarget(const Ray& ray, Vec3 origin, std::optional<Vec3> hit);

  // These log only in development builds.
  void LogMovementDispatch(Vec3 target, Vec3 origin);
  void LogMovementStop();

 private:
  struct Settle {
    Vec3 point, away;  // position and destination when the stick was released
    double until;
  };
  struct Tread {
    std::optional<float> height;
    bool overhead = false;  // too high to step onto
  };

  Vec2 ReadStick();
  void Steer(Vec2 stick);
  void HandleRelease();
  bool SettleJoystickRelease();
  void HandleSpectatorStick();
  void ValidateMovingPosition();
  double CurrentMovementMetresPerSecond() const;

  Vec3 JoystickOrigin(Vec3 route) const;
  bool FallInProgress() const;
  Vec3 GeoSlideTarget(Vec3 from, Vec3 to);
  std::optional<Vec3> JoystickFloor(Vec3 requested);
  Tread StairTreadAbove(Vec3 requested);
  std::optional<float> DropFloorBelow(Vec3 requested);

  Movement& m;
  std::optional<float> frameYaw;  // the camera's yaw at the push, so that a following camera does not bend the path
  std::optional<Settle> settle;
  JoystickGeoSlide geoSlide;
  std::optional<bool> validatePositionEnabled;
  double nextPositionValidation = 0;

  std::optional<double> previousDispatch;
  double nextDispatchLog = 0, maxDispatchGap = 0;
  FaultWindow stopLogs{60};
};

}  // namespace orvessa
