#pragma once

#include <cstdint>
#include <optional>

#include "session/queue/background_character_status.h"
#include "session/queue/keyed_event_list.h"

namespace orvessa {

struct ReductionCounts {
  std::int64_t foregroundSuperseded = 0;
  std::int64_t backgroundDropped = 0;
  std::int64_t backgroundMerged = 0;
};

// Decides whether a world packet is worth queuing, and which queued packet it replaces. In the foreground only movement
// is reduced, and only while the main thread is behind. In the background nobody drains the queue for up to half an
// hour, so it keeps the newest state of each actor and no packets that are merely visual.
class EventReduction {
 public:
  static constexpr int ForegroundCoalesceDepth = 128;

  explicit EventReduction(KeyedEventList& events) : events(events) {}

  // Returns the key under which to queue the packet (0: none), or nothing when it is to be dropped. `packet` may be
  // replaced by a merged one.
  std::optional<StateKey> ReduceWorldPacket(Bytes& packet, bool background);

  void Seed(int objectId, BackgroundCharacterStatus seeded);
  const BackgroundCharacterStatus& Status() const { return status; }
  const ReductionCounts& Counts() const { return counts; }

 private:
  StateKey ReduceInForeground(ByteSpan packet, int opcode, int actor);
  std::optional<StateKey> ReduceInBackground(Bytes& packet, int opcode, int actor);
  StateKey Coalesce(StateKey key);
  StateKey Supersede(StateKey key);
  StateKey MergeStatus(Bytes& packet, StateKey key);
  std::optional<StateKey> Drop();

  KeyedEventList& events;
  int ownObjectId = 0;
  BackgroundCharacterStatus status;
  ReductionCounts counts;
};

}  // namespace orvessa
