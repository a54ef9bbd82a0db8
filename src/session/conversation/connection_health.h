#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>

#include "measure/base.h"

namespace orvessa {

// Measurements of the game connection. The receiver and the monitor write them, and any thread reads them without a
// lock. Times are seconds on the session's clock.
class ConnectionHealth {
 public:
  enum class Doubt { None, NoNetwork, Silence };

  void GamePacketReceived(int opcode, double now);
  // Starts to measure a round trip, unless one is still being measured.
  void PingSent(double now);
  // Counts silence only from now on, and drops a round trip that is still being measured.
  void ResetConnectionGrace(double now) {
    graceStart = now;
    pingSentAt = Never;
  }
  void SetDoubt(Doubt value) { doubt = value; }

  bool Unstable() const { return doubt != Doubt::None; }
  std::optional<std::string> Notice() const;
  int RoundTripMilliseconds() const { return roundTripMilliseconds; }
  std::int64_t ReceivedPackets() const { return receivedPackets; }
  // Returns -1 before the first packet.
  std::int64_t ReceiveAgeMilliseconds(double now) const;
  double SecondsOfSilence(double now) const { return SecondsSince(lastReceive, now); }
  // Returns the seconds since `then`, or since the start of the grace if that is later.
  double SecondsSince(double then, double now) const { return now - std::max(then, graceStart.load()); }

 private:
  static constexpr double Never = std::numeric_limits<double>::lowest();

  std::atomic<double> lastReceive = Never;
  std::atomic<double> graceStart = Never;
  std::atomic<double> pingSentAt = Never;
  std::atomic<std::int64_t> receivedPackets = 0;
  std::atomic<int> roundTripMilliseconds = -1;
  std::atomic<Doubt> doubt = Doubt::None;
};

}  // namespace orvessa
