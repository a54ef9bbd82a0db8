#pragma once

#include "controls/movement/movement.h"
#include "controls/targeting/combat_interaction.h"
#include "controls/targeting/ground_aim.h"

namespace orvessa {

// Walking, tapping and aiming.
class ControlFeatures {
 public:
  explicit ControlFeatures(const ControlContext& context);
  ~ControlFeatures();

  void Join(PacketChain& packets);
  // Call when the world around the player's character has been prepared: it may walk then, and the camera follows it.
  // Throws InvalidOperationError if there is no ground under it.
  void FollowPlayer();
  void Pause(bool paused);
  void Reset();

  // ---- Steps of the frame, in their order
  void WhileLoading();
  void BeforeActors();
  void AfterActors();

  Movement movement;
  CombatInteraction combat{movement};
  GroundAim aim{movement, combat};
};

}  // namespace orvessa
