#pragma once

#include <optional>
#include <string>

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

struct WorldEntity;

// Interface between the actors and the control of the own character, which lives in a higher layer. This default never
// holds the character back, and ignores notifications. Positions are in the engine's space.
class PlayerControl {
 public:
  virtual ~PlayerControl() = default;

  // ---- Protection from ground that is not loaded
  // False on a vehicle, in the air and in water.
  virtual bool PlayerUsesGround() const { return true; }
  virtual bool GroundBlocked() const { return false; }
  // Whether it may take this frame's step.
  virtual bool GroundedPlayerStep(Vec3 /*current*/, Vec3 /*next*/) { return true; }
  virtual void BlockPlayerGround(const std::string& /*reason*/, std::optional<Vec3> /*requiredFloor*/) {}

  // ---- Movement
  virtual Vec3 JoystickSettleTarget(const WorldEntity& /*player*/, Vec3 target) { return target; }
  // True when the character is only waiting for the next leg of a route, and should not switch to its idle clip.
  virtual bool RoutedNodeHandover(const WorldEntity& /*actor*/) { return false; }
  // Position at which a swimmer is drawn; see SwimPresentation::Swimmer.
  struct SwimmerPlace {
    Vec3 position;
    bool onBed = false;
  };
  virtual SwimmerPlace PlaceSwimmer(const WorldEntity& /*actor*/, Vec3 logical) { return {logical}; }

  // ---- Notifications about the server's corrections
  virtual void ObservePlayerPawnApproach() {}
  // The character was teleported, knocked back or put ashore.
  virtual void ObservePlayerSnapped() {}
  virtual void ObservePlayerBoarded() {}

  // ---- Camera
  virtual void TrackAvatar(SceneObject& /*avatar*/, SceneObject& /*body*/) {}
  // Once a frame. The heading is the avatar's yaw in degrees.
  virtual void ObserveAvatarMotion(bool /*running*/, float /*heading*/) {}
};

}  // namespace orvessa
