/*
 * Carries what the actors report about the player's character over to the shared movement state
 * and the camera, mostly by dropping movement that was meant for its former place.
 */
#include "controls/movement/movement.h"

#include "world/camera/game_camera.h"

namespace orvessa {

bool Movement::PlayerUsesGround() const {
  const WorldEntity* own = Player();
  return !own || (!own->passenger && !own->FlyingMounted() && own->movementMedium != WorldEntity::WaterMedium);
}

void Movement::ObservePlayerSnapped() {
  if (hooks.dropPendingBoarding) hooks.dropPendingBoarding();
  player.GroundBoundary();
  routed.CancelMapMovement(AfterRoute::GoOn);
}

void Movement::ObservePlayerBoarded() {
  // Drops only the waiting move: a stop that is already queued stays and is still sent.
  state.ReleaseStick();
  state.commands.CancelMove();
  routed.CancelMapMovement(AfterRoute::GoOn);
}

void Movement::TrackAvatar(SceneObject& avatar, SceneObject& body) { camera.TrackGameplayAvatar(&avatar, &body); }

void Movement::ObserveAvatarMotion(bool running, float heading) { camera.ObserveAvatarMotion(running, heading); }

}  // namespace orvessa
