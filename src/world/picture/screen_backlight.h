#pragma once

#include <optional>

#include "engine/device/device.h"
#include "engine/device/screen.h"
#include "settings/base.h"

namespace orvessa {

// Brings the brightness that was last asked for to the screen, once in a frame at most.
class ScreenBacklight {
 public:
  explicit ScreenBacklight(const Device& device) : device(device) {}

  // Anything below 0 leaves it to the system.
  void Request(float brightness);
  // For when the system may have changed it.
  void WriteAgain() { applied.reset(); }
  // What has failed is not tried again.
  void Pump();

 private:
  const Device& device;
  float requested = Screen::SystemBrightness;
  std::optional<float> applied;
};

}  // namespace orvessa
