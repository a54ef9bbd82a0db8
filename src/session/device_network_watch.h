#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>

#include "measure/base.h"
#include "runtime/clock.h"
#include "session/network_change_source.h"

namespace orvessa {

// Wraps a device's network service, whose answers are slow and may fail: queries it at most ten times a second, and
// keeps the last good answer.
class DeviceNetworkWatch final : public INetworkChangeSource {
 public:
  struct Device {
    // Called from any thread.
    std::function<std::int64_t()> generation;
    std::function<bool()> connected;
    // Called from the main thread. They may be empty.
    std::function<void()> holdSession;
    std::function<void()> releaseSession;
    std::function<void()> close;
  };

  explicit DeviceNetworkWatch(Device device, Clock& clock = Clock::System());
  ~DeviceNetworkWatch() override { Dispose(); }

  std::int64_t Generation() override { return Poll().generation; }
  bool Connected() override { return Poll().connected; }

  // Tell the device that a session worth keeping alive has begun, and that it has ended.
  void Hold();
  void Release();
  // After this call the device is not queried any more, and the last answer stays.
  void Dispose();

 private:
  struct Answer {
    std::int64_t generation = 0;
    bool connected = true;
  };

  Answer Poll();

  const Device device;
  Clock& clock;
  std::mutex gate;
  Answer answer;
  std::optional<double> checkedAt;
  std::atomic<bool> disposed = false;
};

}  // namespace orvessa
