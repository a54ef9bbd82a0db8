#pragma once

#include "measure/main_thread_watchdog.h"
#include "runtime/subscription.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

// What keeps the running client within the device's means: the stored settings in force, the warning of low memory,
// heat, and the watch for a stall.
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
