#pragma once

#include "runtime/event.h"
#include "settings/base.h"
#include "settings/power/thermal_policy.h"

namespace engine {
class Power;
}

namespace orvessa {

// Watches how hot the device is. The graphics settings hold back while it is. Process-wide, main thread.
class ThermalGovernor {
 public:
  static constexpr double SampleSeconds = 10;

  static bool Enabled();
  static void SetEnabled(bool on);
  // From 0 to 3; 0 while it is switched off.
  static int Level();
  static const ThermalReadings& Readings();
  // Raised after the level has changed and the graphics settings have been adjusted.
  static Event<>& Changed();

  // Called in every frame. A device without `power` counts as cool.
  static void Tick(double now, Power* power);
  static void Reset();
};

}  // namespace orvessa
