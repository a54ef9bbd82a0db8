#pragma once

#include <cstdint>

namespace engine {

/// Watches the network. Generation and Reachability may be called on any thread.
class NetworkWatch {
 public:
  static constexpr int NoNetwork = 0, Mobile = 1, Local = 2;

  virtual ~NetworkWatch() = default;

  /// Grows with every change of the network in use.
  virtual std::int64_t Generation() = 0;
  virtual int Reachability() = 0;
  /// Asks the system to keep the network up, until ReleaseSession.
  virtual void HoldSession() = 0;
  virtual void ReleaseSession() = 0;
};

}  // namespace engine
