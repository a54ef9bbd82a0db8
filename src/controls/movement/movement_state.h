#pragma once

#include <functional>
#include <string>
#include <vector>

#include "controls/movement/ground_movement_gate.h"
#include "controls/movement/map_movement_intent.h"
#include "controls/movement/mobile_joystick.h"
#include "controls/movement/movement_commands.h"

namespace orvessa {

// What the classes that move the own character share.
struct MovementState {
  SerializedMovementCommands commands;
  GroundMovementGate gate;
  MapMovementIntent route;

  MobileJoystick joystick;
  JoystickMovementIntent joystickIntent;
  bool wasMoving = false;  // the stick was held in the last frame

  // While somebody else's fight is watched, the stick moves the view.
  bool spectating = false;
  Vec3 spectatorOffset{};

  void ReleaseStick() {
    joystick.Reset();
    joystickIntent.Reset();
    wasMoving = false;
  }
};

// What the folders above hand to the movement. Each is passed over while it is unset.
struct MovementHooks {
  // In this order they are offered a tap that has picked no actor; true takes it. The point is in pixels.
  enum TapTaker { TownScreen, GroundAim, Ships, GroundItems, TapTakerCount };
  std::array<std::function<bool(Vec2)>, TapTakerCount> tapTakers;

  std::function<bool()> fighting;  // the own character attacks or casts
  std::function<void()> cancelMacro, closeChatKeyboard, dropPendingBoarding;
  // Where a push of the stick leads on a deck. Unset: straight ahead.
  std::function<std::optional<Vec3>(Vec3 origin, Vec3 target)> resolveVehicleTarget;
  std::function<Task<>()> retryWorldRegion;
  // True when it has put the player there, as the sandbox does for a tap on the map.
  std::function<bool(int serverX, int serverY)> mapTeleport;
};

}  // namespace orvessa
