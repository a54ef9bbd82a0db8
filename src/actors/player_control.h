#pragma once

#include <optional>
#include <string>

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

struct WorldEntity;

// What the actors ask and tell of the own character's steering, which stands above them. As it is here, nothing holds
// the character back and nobody listens. Positions are in the engine's space.
class PlayerControl {
 public:
  virtual ~PlayerControl() = default;

  // ---- The gate that keeps it off ground which is not loaded
  // False aboard, in the air and in water.
  virtual bool PlayerUsesGround() const { return true; }
  virtual bool GroundBlocked() const { return false; }
  // Whether it may take this frame's step.
  virtual bool GroundedPlayerStep(Vec3 /*current*/, Vec3 /*next*/) { return true; }
  virtual void BlockPlayerGround(const std::string& /*reason*/, std::optional<Vec3> /*requiredFloor*/) {}

  // ---- Where it walks
  virtual Vec3 JoystickSettleTarget(const WorldEntity& /*player*/, Vec3 target) { return target; }
  // Whether it only waits for the next leg of a route, and so should not fall idle.
  virtual bool RoutedNodeHandover(const WorldEntity& /*actor*/) { return false; }
  // Where any swimmer is drawn; see SwimPresentation::Swimmer.
  struct SwimmerPlace {
    Vec3 position;
    bool onBed = false;
  };
  virtual SwimmerPlace PlaceSwimmer(const WorldEntity& /*actor*/, Vec3 logical) { return {logical}; }

  // ---- What the server has done with it
  virtual void ObservePlayerPawnApproach() {}
  // Teleported, thrown or put ashore.
  virtual void ObservePlayerSnapped() {}
  virtual void ObservePlayerBoarded() {}

  // ---- For the camera
  virtual void TrackAvatar(SceneObject& /*avatar*/, SceneObject& /*body*/) {}
  // Once a frame. The heading is the avatar's yaw in degrees.
  virtual void ObserveAvatarMotion(bool /*running*/, float /*heading*/) {}
};

}  // namespace orvessa
