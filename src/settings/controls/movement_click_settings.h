/*
 * Pairs the preference key of each marker option with its default. Flags give the default alone,
 * numbers add the lowest and highest value, so the size starts at 1 and ranges from 0.5 to 2. The
 * constants describe where a value is stored and don't hold the player's current choice. The
 * colour is chosen by index instead.
 */
#pragma once

#include <string>

#include "engine/math.h"
#include "settings/stored.h"

namespace orvessa {

// The look of the marker at the character's destination.
struct MovementClickSettings {
  static constexpr StoredFlag enabled{"mobile.click-marker.enabled", true};
  static constexpr StoredFlag beam{"mobile.click-marker.beam", true};
  static constexpr StoredFlag halo{"mobile.click-marker.halo", true};
  static constexpr StoredFlag spin{"mobile.click-marker.spin", true};
  static constexpr StoredFlag distanceScale{"mobile.click-marker.distance-scale", true};
  static constexpr StoredFlag tintSymbol{"mobile.click-marker.tint-symbol", false};
  static constexpr StoredNumber size{"mobile.click-marker.size", 1, 0.5f, 2};
  static constexpr StoredNumber beamHeight{"mobile.click-marker.beam-height", 1, 0.5f, 2};
  static constexpr StoredNumber brightness{"mobile.click-marker.brightness", 1, 0.25f, 1.5f};

  static constexpr int ColorCount = 7;
  static int ColorIndex();
  static void SetColor(int index);
  static Color GlowColor();
  static std::string ColorTitle(int index);

  static void RestoreDefaults();
};

}  // namespace orvessa
