#pragma once

#include <cstdint>
#include <optional>

#include "session/client_state.h"

namespace orvessa {

// What the character has gained since he entered the world. Spending never lowers a counter.
class SessionReport {
 public:
  explicit SessionReport(const ClientState& client) : client(client) {}

  // The own character is known now: the clock starts, and experience counts from here.
  void Begin();
  // Every world packet, after the stores have applied it.
  void ObserveExitReport(ByteSpan packet);
  // Counts from now on.
  void ClearExitCounters();
  // For the next character.
  void Reset() { tally = {}; }

  std::int64_t Experience() const { return tally.experience; }
  std::int64_t Ostra() const { return tally.ostra; }
  std::int64_t Trophies() const { return tally.trophies; }
  double Seconds() const { return tally.start ? client.clock.Now() - *tally.start : 0; }

 private:
  struct Tally {
    std::optional<double> start;
    std::int64_t experience = 0, ostra = 0, trophies = 0;
    // What was seen last. Each is none until the server has first said it, which is no gain.
    std::optional<std::int64_t> lastExperience, lastOstra;
    Snapshot<ItemMap> items;
  };

  void ObserveItems(int packetKey);

  const ClientState& client;
  Tally tally;
};

}  // namespace orvessa
