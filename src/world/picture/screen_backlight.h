#pragma once

#include <optional>

#include "engine/device/device.h"
#include "engine/device/screen.h"
#include "settings/base.h"

namespace orvessa {

// Applies the last requested brightness to the screen, at most once a frame.
class ScreenBacklight {
 public:
  explicit ScreenBacklight(const Device& device) : device(device) {}

  // A value below 0 leaves the brightness to the system.
  void Request(float brightness);
  // Writes the brightness again, in case the system has changed it.
  void WriteAgain() { applied.reset(); }
  // Writes a changed brightness. A failed write is not repeated.
  void Pump();

 private:
  const Device& device;
  float requested = Screen::SystemBrightness;
  std::optional<float> applied;
};

}  // namespace orvessa
