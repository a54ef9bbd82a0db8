/*
 * Guards the event list, its limits and the packet reduction with one mutex, `gate`; the private
 * helpers expect the caller to hold it. A world packet is reduced first, then either stored under
 * its key or refused with a task, which taking events, a background change or the end completes.
 * Other events fit or throw. The event limit follows the background and extended flags.
 */
#include "session/queue/session_event_queue.h"

#include "protocol/packet_connection.h"
#include "runtime/errors.h"

namespace orvessa {
namespace {

// A waiting receiver resumes only when a quarter of the room is free, so that it does not wake for every event.
constexpr std::int64_t LowWater(std::int64_t limit) { return limit / 4 * 3; }

}  // namespace

void SessionEventQueue::Publish(SessionEvent event) {
  std::lock_guard lock(gate);
  if (!ended) Append(event);
}

void SessionEventQueue::PublishBacklog(std::vector<SessionEvent> backlog) {
  std::lock_guard lock(gate);
  if (ended || backlog.empty()) return;
  // Set before the loop, because Append already checks against the raised limit.
  extended = true;
  for (SessionEvent& event : backlog) Append(event);
}

void SessionEventQueue::Append(SessionEvent& event) {
  if (!HasRoom(event.packet)) throw DataError("Incoming queue limit");
  if (!event.receivedAt) event.receivedAt = clock.Now();
  events.Append(event);
}

bool SessionEventQueue::HasRoom(const Bytes& packet) const {
  // With a limit of 512, the 512th event still fits and the 513th does not; a packet may fill the
  // bytes exactly.
  return events.Count() < EventLimit() && events.ByteCount() + std::ssize(packet) <= ByteLimit;
}

std::optional<Task<>> SessionEventQueue::PublishWorld(Bytes& packet, double receivedAt) {
  if (packet.size() > PacketConnection::MaxPacketSize) throw DataError("Invalid incoming world packet size");
  std::unique_lock lock(gate);
  // After the end a packet counts as taken, so the receiver does not wait for room.
  if (ended) return {};
  const std::int64_t revision = reduction.Status().revision;
  std::optional<Task<>> wait = Offer(packet, receivedAt);
  receiverBackpressured.store(wait.has_value(), std::memory_order_release);
  const bool statusChanged = reduction.Status().revision != revision;
  // Handlers may call back into this queue, and `gate` is not recursive, so raising under the lock
  // would deadlock.
  lock.unlock();
  if (statusChanged) backgroundStatusChanged.Raise();
  return wait;
}

std::optional<Task<>> SessionEventQueue::Offer(Bytes& packet, double receivedAt) {
  const std::optional<StateKey> key = reduction.ReduceWorldPacket(packet, backgroundSince.has_value());
  if (!key) return {};
  if (!HasRoom(packet)) return space.emplace().Task();
  SessionEvent event{.stage = SessionStage::InWorld, .packet = std::move(packet), .receivedAt = receivedAt};
  events.Append(event, *key);
  packet = std::move(event.packet);
  return {};
}

void SessionEventQueue::End(SessionEvent last) {
  std::lock_guard lock(gate);
  ended = true;
  // Clearing first makes room for `last`, which Append would otherwise refuse in a full queue.
  events.Clear();
  Append(last);
  SignalSpace();
}

bool SessionEventQueue::TryEvent(SessionEvent& event) {
  std::lock_guard lock(gate);
  if (events.Count() == 0) return false;
  events.TakeFirst(event);
  // Runs before the room is measured. When an extended queue drains to 512 the limit drops from
  // 4096 to 512, so the receiver waits until 384 events are left, not 3072.
  EndExtensionWhenDrained();
  if (events.Count() <= LowWater(EventLimit()) && events.ByteCount() <= LowWater(ByteLimit)) SignalSpace();
  return true;
}

QueueMetrics SessionEventQueue::Metrics() const {
  std::lock_guard lock(gate);
  return {events.Count(), events.ByteCount(), events.Count() == 0 ? 0 : events.First().AgeSeconds(clock.Now())};
}

ReductionCounts SessionEventQueue::Counts() const {
  std::lock_guard lock(gate);
  return reduction.Counts();
}

void SessionEventQueue::SetBackground(bool value) {
  std::lock_guard lock(gate);
  backgroundSince = value ? std::optional(clock.Now()) : std::nullopt;
  // Leaving the background with 3000 events keeps the limit at 4096 until no more than 512 are
  // left.
  extended = extended || value;
  EndExtensionWhenDrained();
  SignalSpace();
}

std::optional<double> SessionEventQueue::BackgroundSince() const {
  std::lock_guard lock(gate);
  return backgroundSince;
}

void SessionEventQueue::SeedBackgroundStatus(int objectId, BackgroundCharacterStatus status) {
  std::lock_guard lock(gate);
  reduction.Seed(objectId, std::move(status));
}

BackgroundCharacterStatus SessionEventQueue::BackgroundStatus() const {
  std::lock_guard lock(gate);
  return reduction.Status();
}

int SessionEventQueue::EventLimit() const {
  return backgroundSince ? BackgroundLimit : extended ? ExtendedLimit : NormalLimit;
}

void SessionEventQueue::EndExtensionWhenDrained() {
  if (!backgroundSince && events.Count() <= NormalLimit) extended = false;
}

void SessionEventQueue::SignalSpace() {
  if (space) space->SetResult();
  space.reset();
}

}  // namespace orvessa
