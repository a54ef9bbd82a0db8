#pragma once

#include "settings/stored.h"

namespace orvessa {

enum class CameraControlMode {
  Fast,    // the camera turns with the finger
  Smooth,  // the finger acts as a stick
};

// How the player moves and looks around. The code that depends on these settings reads them.
struct ControlSettings {
  static constexpr StoredNumber joystickSize{"mobile.controls.joystick-size", 1, 0.8f, 1.2f};
  static constexpr StoredFlag tapToMove{"mobile.controls.tap-to-move", true};
  static constexpr StoredChoice<CameraControlMode> cameraMode{"mobile.controls.camera-mode", CameraControlMode::Fast,
                                                              CameraControlMode::Smooth};
  static constexpr StoredNumber cameraSensitivity{"mobile.controls.camera-sensitivity", 1.2f, 0.5f, 2};
  static constexpr StoredNumber cameraFastSensitivity{"mobile.controls.camera-fast-sensitivity", 1, 0.3f, 3};
  static constexpr StoredFlag showCameraStick{"mobile.controls.show-camera-stick", true};
  static constexpr StoredFlag cameraFollowRun{"mobile.controls.camera-follow-run", true};
  static constexpr StoredNumber cameraFollowSpeed{"mobile.controls.camera-follow-speed", 0.5f, 0.3f, 2};
  static constexpr StoredFlag hideCanopies{"mobile.controls.hide-canopies", true};
  static constexpr StoredFlag leftHanded{"mobile.ui.left", false};

  // Called at the start. Resets every installation once to the stick on the default side, whatever was stored.
  static bool LoadLeftHanded() {
    constexpr StoredFlag sideWasReset{"mobile.ui.left.reset-20261114", false};
    if (!sideWasReset()) {
      sideWasReset.Set(true);
      leftHanded.Set(false);
    }
    return leftHanded();
  }
};

}  // namespace orvessa
