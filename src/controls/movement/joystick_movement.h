#pragma once

#include <optional>

#include "controls/movement/joystick_geo_slide.h"
#include "session/fault_window.h"

namespace orvessa {

struct Movement;
struct WorldEntity;

// Walking by the stick, the keys and a gamepad, in the camera's frame; and where such a step, or a tap that is no place
// to stand, can lead.
class JoystickMovement {
 public:
  explicit JoystickMovement(Movement& movement) : m(movement) {}

  // Once a frame, one of the two: the second while something lies open over the world.
  void HandleMovement();
  void Rest();

  // For the queue. Nothing: he cannot go that way.
  std::optional<Vec3> ResolveJoystickTarget(Vec3 origin, Vec3 direction);
  // After the stick was let go he is shown to halt where he was, while the server still has him running.
  Vec3 JoystickSettleTarget(const WorldEntity& player, Vec3 target);
  void ForgetSettle() { settle.reset(); }

  bool WalkableTap(Vec3 point);
  std::optional<Vec3> TapDirectionTarget(const Ray& ray, Vec3 origin, std::optional<Vec3> hit);

  // In development builds.
  void LogMovementDispatch(Vec3 target, Vec3 origin);
  void LogMovementStop();

 private:
  struct Settle {
    Vec3 point, away;  // where he was, and where he was running to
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
  std::optional<float> frameYaw;  // of the camera when the stick was pushed: following him does not bend his way
  std::optional<Settle> settle;
  JoystickGeoSlide geoSlide;
  std::optional<bool> validatePositionEnabled;
  double nextPositionValidation = 0;

  std::optional<double> previousDispatch;
  double nextDispatchLog = 0, maxDispatchGap = 0;
  FaultWindow stopLogs{60};
};

}  // namespace orvessa
