#pragma once

#include "engine/device/device.h"
#include "engine/device/screen.h"
#include "settings/stored.h"

namespace orvessa {

struct ScreenSettings {
  static constexpr StoredFlag keepScreenAwake{"mobile.game.keep-awake", true};

  // Called at the start, and after a change of the setting or the focus. A PC may lock its screen while the player does
  // something else.
  static void Apply(Device& device, bool hasFocus = true) {
    if (device.screen) device.screen->KeepAwake(keepScreenAwake() && (hasFocus || device.facts.isPhone));
  }
};

}  // namespace orvessa
