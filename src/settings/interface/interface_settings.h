/*
 * Pairs the keys of the interface preferences with their defaults; numbers add the lowest and
 * highest value. The scale starts at 0.8 within 0.75 to 1.3, and the opacity can't go below 0.55.
 */
#pragma once

#include "settings/stored.h"

namespace orvessa {

struct InterfaceSettings {
  static constexpr StoredNumber interfaceScale{"mobile.ui.scale", 0.8f, 0.75f, 1.3f};
  static constexpr StoredNumber interfaceOpacity{"mobile.ui.opacity", 0.6f, 0.55f, 1};

  static constexpr StoredFlag groundItemModels{"mobile.world.ground-item-models", false};

  // The contents of the status strip.
  static constexpr StoredFlag showFps{"mobile.ui.show-fps", true};
  static constexpr StoredFlag showBattery{"mobile.ui.show-battery", true};
  static constexpr StoredFlag showPing{"mobile.ui.show-ping", true};
  static constexpr StoredFlag showLatency{"mobile.ui.show-ping-ms", true};
  static constexpr StoredFlag showHeat{"mobile.ui.show-heat", true};
};

}  // namespace orvessa
