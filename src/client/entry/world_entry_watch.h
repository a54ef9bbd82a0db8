#pragma once

#include "session/client_state.h"

namespace orvessa {

// Cancels a preparation that makes no progress or takes too long, for as long as it lives. Time in which the app was
// suspended does not count.
class WorldEntryWatch final : public MainTasks {
 public:
  static constexpr int WorldEntryStallSeconds = 60, WorldEntryLimitSeconds = 300;

  WorldEntryWatch(const ClientState& client, CancelSource entry);
  ~WorldEntryWatch() { StopTasks(); }

  bool Fired() const { return fired; }

 private:
  Task<> RunWorldEntryWatch(CancelSource entry);

  const ClientState& client;
  bool fired = false;
};

// Returns the text for the player when a preparation has failed. `importDeadline`: the preparation's watch has fired.
std::string EntryFailure(const GameSession* owner, const std::exception& error, bool importDeadline = false);

}  // namespace orvessa
