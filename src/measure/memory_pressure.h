#pragma once

#include "measure/base.h"
#include "runtime/clock.h"
#include "runtime/event.h"

namespace orvessa {

// The system's warning that memory is short, as one throttled event. Main thread.
class MemoryPressure {
 public:
  static constexpr double CooldownSeconds = 15;

  // Raised when caches and pools should free everything that they can create again.
  static Event<>& Trim();
  static void Raise(double now = Clock::System().Now());
  static void Reset();
};

}  // namespace orvessa
