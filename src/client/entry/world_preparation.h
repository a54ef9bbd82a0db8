#pragma once

#include <utility>

#include "session/client_state.h"

namespace orvessa {

// One preparation of a world is in charge at a time, and ClientState::worldEntry names it. The others find out after
// their next wait, and then touch nothing.

// Puts `entry` in charge, and cancels the one that was.
inline void TakeCharge(ClientState& client, const CancelSource& entry) {
  const std::optional<CancelSource> before = std::exchange(client.worldEntry, entry);
  client.preparingWorld = true;
  client.worldEntryStarted = client.clock.Now();
  client.worldLoadError.clear();
  if (before) before->Cancel();
}

inline bool InCharge(const ClientState& client, const CancelSource& entry) { return client.worldEntry == entry; }

// Whether what it reports still counts.
inline bool MayReport(const ClientState& client, const CancelSource& entry) {
  return InCharge(client, entry) && !entry.IsCancelled();
}

// False when another has taken over.
inline bool LeaveCharge(ClientState& client, const CancelSource& entry) {
  if (!InCharge(client, entry)) return false;
  client.worldEntry.reset();
  client.preparingWorld = false;
  return true;
}

}  // namespace orvessa
