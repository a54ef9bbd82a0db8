#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <vector>

#include "runtime/clock.h"
#include "runtime/event.h"
#include "runtime/task.h"
#include "session/queue/event_reduction.h"

namespace orvessa {

// Carries a session's events from its workers to the main thread. Only world packets are bounded: when there is no room
// the receiver stops reading, and the connection's own flow control slows the server down.
class SessionEventQueue {
 public:
  static constexpr int NormalLimit = 512;
  static constexpr int ExtendedLimit = 4096;  // until a known backlog has been worked off
  static constexpr int BackgroundLimit = 16384;
  static constexpr std::int64_t ByteLimit = 32 << 20;

  explicit SessionEventQueue(Clock& clock = Clock::System()) : clock(clock) {}

  // Never refuses for want of room.
  void Publish(SessionEvent event);
  // The packets that were held back during world entry.
  void PublishBacklog(std::vector<SessionEvent> backlog);
  // For the one receiver. With room it takes the packet, leaves memory for the next in its place and gives none.
  // Without, it gives a task that completes when the packet should be offered again.
  [[nodiscard]] std::optional<Task<>> PublishWorld(Bytes& packet, double receivedAt);
  // Drops all that is queued. `last` is the only event from here on.
  void End(SessionEvent last);

  // The oldest event. The memory of what `event` held is used again, so keep one event for all calls.
  bool TryEvent(SessionEvent& event);
  QueueMetrics Metrics() const;
  ReductionCounts Counts() const;
  bool IsReceiverHeldBack() const { return receiverBackpressured; }

  void SetBackground(bool value);
  std::optional<double> BackgroundSince() const;
  void SeedBackgroundStatus(int objectId, BackgroundCharacterStatus status);
  BackgroundCharacterStatus BackgroundStatus() const;
  // Raised on the receiver's thread, which reads nothing meanwhile.
  Event<>& BackgroundStatusChanged() { return backgroundStatusChanged; }

 private:
  int EventLimit() const;
  void Append(SessionEvent& event);
  std::optional<Task<>> Offer(Bytes& packet, double receivedAt);
  void EndExtensionWhenDrained();
  void SignalSpace();

  Clock& clock;
  mutable std::mutex gate;
  KeyedEventList events;
  EventReduction reduction{events};
  bool ended = false;
  bool extended = false;
  std::optional<double> backgroundSince;
  std::optional<TaskSource<>> space;  // while the receiver waits
  std::atomic<bool> receiverBackpressured = false;
  Event<> backgroundStatusChanged;
};

}  // namespace orvessa
