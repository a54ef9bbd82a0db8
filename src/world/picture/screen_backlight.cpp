/*
 * Holds the requested brightness until Pump, which writes it only if it differs from the last one
 * tried.
 */
#include "world/picture/screen_backlight.h"

#include <algorithm>

#include "runtime/log.h"

namespace orvessa {

void ScreenBacklight::Request(float brightness) {
  requested = brightness >= 0 ? std::clamp(brightness, Screen::LowestBrightness, 1.0f) : Screen::SystemBrightness;
}

void ScreenBacklight::Pump() {
  // After WriteAgain `applied` is empty and equals no request.
  if (!device.screen || std::exchange(applied, requested) == requested) return;
  try {
    device.screen->SetBrightness(requested);
  } catch (const std::exception& error) {
    LogWarning("OVDisplay backlight: ", error.what());
  }
}

}  // namespace orvessa
