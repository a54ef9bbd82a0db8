/*
 * Joins the parts that move the player's character into one object, and answers the actors' calls
 * by handing them to the part concerned or to the shared state. The parts reach `state`, `hooks`
 * and one another through the reference that each is given here.
 */
#pragma once

#include "actors/player_control.h"
#include "controls/control_context.h"
#include "controls/movement/destination_marker.h"
#include "controls/movement/joystick_movement.h"
#include "controls/movement/movement_state.h"
#include "controls/movement/player_movement.h"
#include "controls/movement/routed_movement.h"
#include "controls/movement/swimming.h"

namespace orvessa {

// The classes that move the player's character. They depend on each other, so each of them holds a reference to this.
// Also tells the actors what they need to know about that character.
struct Movement final : ControlContext, PlayerControl {
  explicit Movement(const ControlContext& context) : ControlContext(context) {}

  // Declared before the parts, and so built before them and destroyed after them.
  MovementState state;
  MovementHooks hooks;

  // The parts receive a reference to an object that is still being built. Their constructors may
  // store it, but must not use a part that is declared further down.
  PlayerMovement player{*this};
  RoutedMovement routed{*this};
  JoystickMovement stick{*this};
  Swimming swimming{*this};
  DestinationMarker marker{*this};

  bool PlayerUsesGround() const override;
  bool GroundBlocked() const override { return state.gate.Blocked(); }
  bool GroundedPlayerStep(Vec3 current, Vec3 next) override { return player.GroundedPlayerStep(current, next); }
  void BlockPlayerGround(const std::string& reason, std::optional<Vec3> floor) override {
    player.BlockPlayerGround(reason, floor);
  }
  Vec3 JoystickSettleTarget(const WorldEntity& actor, Vec3 target) override {
    return stick.JoystickSettleTarget(actor, target);
  }
  bool RoutedNodeHandover(const WorldEntity& actor) override { return routed.RoutedNodeHandover(actor); }
  SwimmerPlace PlaceSwimmer(const WorldEntity& actor, Vec3 logical) override {
    return swimming.PlaceSwimmer(actor, logical);
  }
  void ObservePlayerPawnApproach() override { routed.CancelMapMovement(AfterRoute::GoOn); }
  void ObservePlayerSnapped() override;
  void ObservePlayerBoarded() override;
  void TrackAvatar(SceneObject& avatar, SceneObject& body) override;
  void ObserveAvatarMotion(bool running, float heading) override;
};

}  // namespace orvessa
