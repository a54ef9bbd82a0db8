#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>

#include "measure/base.h"

namespace orvessa {

// What is known about the game connection. The receiver and the monitor write it and anybody reads it, without a lock.
// Times are seconds on the session's clock.
class ConnectionHealth {
 public:
  enum class Doubt { None, NoNetwork, Silence };

  void GamePacketReceived(int opcode, double now);
  // Begins a round trip, unless one is still being measured.
  void PingSent(double now);
  // Silence counts only from here, and a round trip that is still being measured no more.
  void ResetConnectionGrace(double now) {
    graceStart = now;
    pingSentAt = Never;
  }
  void SetDoubt(Doubt value) { doubt = value; }

  bool Unstable() const { return doubt != Doubt::None; }
  std::optional<std::string> Notice() const;
  int RoundTripMilliseconds() const { return roundTripMilliseconds; }
  std::int64_t ReceivedPackets() const { return receivedPackets; }
  // -1 before the first packet.
  std::int64_t ReceiveAgeMilliseconds(double now) const;
  double SecondsOfSilence(double now) const { return SecondsSince(lastReceive, now); }
  // As far as they lie after the start of the grace.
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
