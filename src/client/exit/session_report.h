#pragma once

#include <cstdint>
#include <optional>

#include "session/client_state.h"

namespace orvessa {

// The character's gains since entering the world. Spending never lowers a counter.
class SessionReport {
 public:
  explicit SessionReport(const ClientState& client) : client(client) {}

  // Starts the clock and the count of experience. Call when the player's own character is known.
  void Begin();
  // Call for every world packet, after the stores have applied it.
  void ObserveExitReport(ByteSpan packet);
  // Restarts all counters and the clock.
  void ClearExitCounters();
  // Forgets everything, for the next character.
  void Reset() { tally = {}; }

  std::int64_t Experience() const { return tally.experience; }
  std::int64_t Ostra() const { return tally.ostra; }
  std::int64_t Trophies() const { return tally.trophies; }
  double Seconds() const { return tally.start ? client.clock.Now() - *tally.start : 0; }

 private:
  struct Tally {
    std::optional<double> start;
    std::int64_t experience = 0, ostra = 0, trophies = 0;
    // Last known values. Each is unset until the server first reports it, which does not count as a gain.
    std::optional<std::int64_t> lastExperience, lastOstra;
    Snapshot<ItemMap> items;
  };

  void ObserveItems(int packetKey);

  const ClientState& client;
  Tally tally;
};

}  // namespace orvessa
