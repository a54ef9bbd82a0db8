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

// Carries a session's events from its workers to the main thread. When there is no room for a world packet the receiver
// stops reading, and the connection's own flow control slows the server down.
class SessionEventQueue {
 public:
  static constexpr int NormalLimit = 512;
  static constexpr int ExtendedLimit = 4096;  // limit until a known backlog has been processed
  static constexpr int BackgroundLimit = 16384;
  static constexpr std::int64_t ByteLimit = 32 << 20;

  explicit SessionEventQueue(Clock& clock = Clock::System()) : clock(clock) {}

  // Throws when there is no room. The caller then ends the session.
  void Publish(SessionEvent event);
  // Queues the packets that were held back during world entry, with the higher limit.
  void PublishBacklog(std::vector<SessionEvent> backlog);
  // Called by the only receiver. If there is room, takes the packet, leaves reusable memory in its place and returns
  // nothing. Otherwise returns a task that completes when the packet should be offered again.
  [[nodiscard]] std::optional<Task<>> PublishWorld(Bytes& packet, double receivedAt);
  // Drops all queued events. `last` is the only event from here on.
  void End(SessionEvent last);

  // Takes the oldest event. The memory of `event` is reused, so use the same object for all calls.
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
  bool HasRoom(const Bytes& packet) const;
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
  std::optional<TaskSource<>> space;  // set while the receiver waits for room
  std::atomic<bool> receiverBackpressured = false;
  Event<> backgroundStatusChanged;
};

}  // namespace orvessa
