#pragma once

#include "session/client_state.h"

namespace orvessa {

// While it lives, it cancels a preparation that makes no progress or takes too long. Time in which the app was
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

// What the player reads when a preparation has failed. `importDeadline`: its watch has fired.
std::string EntryFailure(const GameSession* owner, const std::exception& error, bool importDeadline = false);

}  // namespace orvessa
