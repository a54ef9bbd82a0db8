#pragma once

#include "measure/main_thread_watchdog.h"
#include "runtime/subscription.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

// Keeps the running client within the device's limits: applies the stored settings, reacts to low memory and heat, and
// watches for stalls.
class ClientHealth {
 public:
  explicit ClientHealth(Engine& engine);

  // Once a frame, after all updates.
  void Observe();

  MainThreadWatchdog watchdog;

 private:
  Engine& engine;
  const Subscription lowMemory, flags, focus;
};

}  // namespace orvessa
