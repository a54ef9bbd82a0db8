#pragma once

#include "engine/device/device.h"
#include "engine/device/screen.h"
#include "settings/stored.h"

namespace orvessa {

struct ScreenSettings {
  static constexpr StoredFlag keepScreenAwake{"mobile.game.keep-awake", true};

  // At the start, and after a change.
  static void Apply(Device& device) {
    if (device.screen) device.screen->KeepAwake(keepScreenAwake());
  }
};

}  // namespace orvessa
