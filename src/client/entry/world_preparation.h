#pragma once

#include <utility>

#include "session/client_state.h"

namespace orvessa {

// Only one preparation of a world is in charge at a time: the one in ClientState::worldEntry. The others notice this
// after their next wait, and then change nothing.

// Puts `entry` in charge, and cancels the previous preparation.
inline void TakeCharge(ClientState& client, const CancelSource& entry) {
  const std::optional<CancelSource> before = std::exchange(client.worldEntry, entry);
  client.preparingWorld = true;
  client.worldLoadError.clear();
  if (before) before->Cancel();
}

inline bool InCharge(const ClientState& client, const CancelSource& entry) { return client.worldEntry == entry; }

// Whether the reports of this preparation still count.
inline bool MayReport(const ClientState& client, const CancelSource& entry) {
  return InCharge(client, entry) && !entry.IsCancelled();
}

// Returns false if another preparation has taken over.
inline bool LeaveCharge(ClientState& client, const CancelSource& entry) {
  if (!InCharge(client, entry)) return false;
  client.worldEntry.reset();
  client.preparingWorld = false;
  return true;
}

}  // namespace orvessa
