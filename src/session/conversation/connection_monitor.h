#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>

#include "session/conversation/session_core.h"
#include "session/network_change_source.h"

namespace orvessa {

// Checks the game connection once a second while the character is in the world: it pings, warns of silence, and ends
// the session when the server is gone, the device's network has changed or the app has been paused for too long.
class ConnectionMonitor final : public WorkerTasks {
 public:
  static constexpr double TickSeconds = 1;
  static constexpr double PingSeconds = 5;
  static constexpr double UnstableSeconds = 8;
  static constexpr double LostSeconds = 15;
  static constexpr double HelloRepeatSeconds = 5 * 60;
  static constexpr double BackgroundLimitSeconds = 30 * 60;

  explicit ConnectionMonitor(std::shared_ptr<SessionCore> core) : core(std::move(core)) {}

  void SetNetworkChanges(std::shared_ptr<INetworkChangeSource> source);
  // To be called at every world entry.
  void StartConnectionMonitor();

 private:
  Task<> MonitorConnection();
  void Tick(double now);
  void Forgive(double now);
  // Returns whether the network has changed since the last call.
  bool TakeNetworkChange();
  bool HasNetwork();
  void SendDueRequests(double now);

  const std::shared_ptr<SessionCore> core;

  std::mutex gate;
  bool started = false;
  std::shared_ptr<INetworkChangeSource> network;
  std::optional<std::int64_t> generation;

  // Used by the monitoring loop only.
  double tickAt = 0;
  double pingAt = 0;
  double helloAt = 0;
  Task<bool> ping = Task<bool>::Done(true);
};

}  // namespace orvessa
