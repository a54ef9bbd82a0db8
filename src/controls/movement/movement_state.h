#pragma once

#include <functional>
#include <string>
#include <vector>

#include "controls/movement/ground_movement_gate.h"
#include "controls/movement/map_movement_intent.h"
#include "controls/movement/mobile_joystick.h"
#include "controls/movement/movement_commands.h"

namespace orvessa {

// State that is shared by the classes that move the player's character.
struct MovementState {
  SerializedMovementCommands commands;
  GroundMovementGate gate;
  MapMovementIntent route;

  MobileJoystick joystick;
  JoystickMovementIntent joystickIntent;
  bool wasMoving = false;  // the stick was held in the last frame

  // While the player watches somebody else's fight, the stick moves the view.
  bool spectating = false;
  Vec3 spectatorOffset{};

  void ReleaseStick() {
    joystick.Reset();
    joystickIntent.Reset();
    wasMoving = false;
  }
};

// Functions that higher layers provide for the movement. Each is ignored while it is unset.
struct MovementHooks {
  // A tap that has hit no actor is offered to these in this order, until one returns true. The point is in pixels.
  enum TapTaker { TownScreen, GroundAim, Ships, GroundItems, TapTakerCount };
  std::array<std::function<bool(Vec2)>, TapTakerCount> tapTakers;

  std::function<bool()> fighting;            // whether the player's character attacks or casts
  std::function<void(std::string)> refused;  // tells the player why the character does not walk
  std::function<void()> cancelMacro, closeChatKeyboard, dropPendingBoarding;
  // Returns the target of a push of the stick on a deck. While unset, the character walks straight ahead.
  std::function<std::optional<Vec3>(Vec3 origin, Vec3 target)> resolveVehicleTarget;
  std::function<Task<>()> retryWorldRegion;
  // Returns true if it has moved the player there at once, as the sandbox does for a tap on the map.
  std::function<bool(int serverX, int serverY)> mapTeleport;
};

}  // namespace orvessa
